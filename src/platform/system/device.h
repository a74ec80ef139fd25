#pragma once
#include <functional>
#include <string>

/// The machine that the game runs on. The program's start fills it in, and tests as they like.
struct Device {
    std::string packagedFolder;  ///< read-only, came with the program; ends in a slash
    std::string dataFolder;      ///< writable, ends in a slash
    int language = 10;           ///< 6 Chinese, 10 English, 40 simplified, 41 traditional Chinese
    bool onMobileData = false;
    bool isMobile = false;
    int screenWidth = 1280, screenHeight = 720;  ///< pixels
    float pointerX = 0, pointerY = 0;            ///< pixels, from the top left
    std::string platform = "Linux", model = "PC", id, packageId;
    /// Shows an address outside of the game, and tells whether that went well; only pages and the system's store arrive here.
    std::function<void(const std::string& address, std::function<void(bool isShown)> done)> openUrl;
    int assetUnloads = 0, garbageCollections = 0;       ///< how often the game asked to free what it no longer needs
};
Device& device();

#pragma once
#include <functional>
#include <string>

/// Properties of the machine: folders, screen, pointer, language.
/// `main` and the window set them; tests can set any values.
struct Device {
    std::string packagedFolder;  ///< installed content, read-only; ends in a slash
    std::string dataFolder;      ///< writable, ends in a slash
    int language = 10;           ///< 6 Chinese, 10 English, 40 simplified, 41 traditional Chinese
    bool onMobileData = false;
    bool isMobile = false;
    int screenWidth = 1280, screenHeight = 720;  ///< pixels
    float pointerX = 0, pointerY = 0;            ///< pixels, from the top left
    std::string platform = "Linux", model = "PC";
    std::string id, packageId;  ///< by which the game server recognises this device and this build
    /// Opens a URL in the system's browser or app store, and calls
    /// `done` with the result. Callers pass checked URLs only.
    std::function<void(const std::string& url, std::function<void(bool isShown)> done)> openUrl;
};
Device& device();

/// Returns the random id by which game servers recognise this device. It is created once and stored with the secrets.
std::string storedDeviceId();
/// Returns the code of the system's language for `Device::language`.
int systemLanguage();

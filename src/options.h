#pragma once
#include <string>
#include <utility>

/// The options of the command line, and the folders that follow from them.
struct Options {
    std::string build = "build";             // folder for build output and downloads
    std::string settings;                    // file with the build settings
    std::string content;                     // folder with tables, scripts and scenes
    std::string contentName;                 // unique for each content folder
    std::string data, accountFolder;         // different for each content folder
    std::string resourceServer, gameServer;  // empty: a local server
    std::string screenshot;                  // PNG file to write; empty: none
    std::pair<int, int> size = {1280, 720};  // of the window or screenshot
    bool headless = false;
    double seconds = 0, speed = 1;           // 0 seconds: until the player quits
    unsigned seed = 1;
};

/// Parses the command line. Exits the program after `--help`, or with a message about an invalid option.
Options readOptions(int count, char** arguments);

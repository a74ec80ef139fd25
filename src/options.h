#pragma once
#include <string>
#include <utility>

/// The options of the command line, and the folders that follow from them.
struct Options {
    std::string build = "build";             // folder for built content and, by default, for settings and data
    std::string settings;                    // file with the build settings
    std::string data;                        // folder for the player's settings and downloaded resources
    std::string accountFolder;               // accounts of the local game server
    std::string content;                     // folder with tables, scripts and scenes
    std::string contentName;                 // unique name of the content folder
    std::string resourceServer, gameServer;  // empty: a local server
    std::string screenshot;                  // PNG file to write; empty: none
    std::pair<int, int> size = {1280, 720};  // of the window or screenshot
    bool headless = false;
    double seconds = 0;                      // game time until the program quits; 0: until the player quits
    double speed = 1;                        // time factor
    unsigned seed = 1;                       // of all random numbers; a player gets another one at each start
};

/// Parses the command line. Exits the program after `--help`, or with a message about an invalid option.
Options readOptions(int count, char** arguments);

#pragma once
#include <string>
#include <utility>

/// What the player asked for on the command line, and the folders that follow from it.
struct Options {
    std::string build = "build";  // the folder of everything that can be made again
    std::string settings;
    std::string content;          // empty: this project's own
    std::string contentName;             // of the content
    std::string data, accountFolder;   // one of each for every game
    std::string resourceServer, gameServer;  // empty: the stand-ins
    std::string screenshot;
    std::pair<int, int> size = {1280, 720};
    bool headless = false;
    double seconds = 0, speed = 1;  // 0 seconds: until the player ends it
    unsigned seed = 1;
};

/// Ends the program by itself when there is nothing to play: after --help, or with a line about a wrong option.
Options readOptions(int count, char** arguments);

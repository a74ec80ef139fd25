#pragma once
#include <iosfwd>
#include <string>

namespace CLI {
class App;
}

/// The options of the client. The launcher in `tools/` has them, too, and passes them on.
struct Options {
    struct Size {
        Size() = default;  // without a constructor the command line parser would take "720" for the width
        int width = 1280, height = 720;
    };
    std::string package;                     // folder with the content that comes with the program; empty: beside the program
    std::string settings;                    // file with the build settings; empty: beside the program
    std::string data;                        // folder for the player's settings and downloads; empty: in the user's data folder
    std::string resourceServer, gameServer;  // empty: the servers in the build settings
    std::string screenshot;                  // PNG file to write; empty: none
    Size size;                               // of the window or screenshot
    bool headless = false;
    double seconds = 0;                      // game time until the program quits; 0: until the player quits
    double speed = 1;                        // time factor
    unsigned seed = 1;                       // of all random numbers; a player gets another one at each start

    bool isPlayed() const { return !headless && screenshot.empty(); }
    std::string settingsFile() const;
};
std::istream& operator>>(std::istream& text, Options::Size& size);  ///< reads "1280x720"

/// Adds all options except the package to a command line.
void addOptions(CLI::App& commandLine, Options& options);
/// Parses the command line. Exits the program after `--help`, or with a message about an invalid option.
void parse(CLI::App& commandLine, const Options& options, int count, char** arguments);
/// Prints an error that ends the program. A player who started the game from the desktop reads it in a window.
void reportError(const Options& options, const std::string& text);

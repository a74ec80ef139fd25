#pragma once
#include <string>

#include "platform/log.h"

/// The way from the first scene to the running scripts, for whoever steps the loop.
class GameStartup {
   public:
    /// Opens the first scene. Throws when the content has none that would do anything.
    GameStartup();
    /// Once the scripts' first module has run. Throws, with the reason, when it never will.
    bool isFinished();
    /// Throws, with what stood in the way, when the program ends before that.
    void requireFinished();

   private:
    bool mFinished = false;
    std::string mLastError;
    LogListener mListener;
};

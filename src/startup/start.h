#pragma once
#include <string>

#include "platform/log.h"

/// The way from the first scene to the running scripts, for whoever steps the loop.
class Start {
   public:
    /// Opens the first scene. Throws when the content has none that would do anything.
    Start();
    /// Once the scripts' first module has run. Throws, with the reason, when it never will.
    bool isOver();
    /// Throws, with what stood in the way, when the program ends before that.
    void end();

   private:
    bool mOver = false;
    std::string mLastError;
    LogListener mListener;
};

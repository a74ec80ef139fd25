#pragma once
#include <string>

#include "platform/log.h"

/// Opens the first scene and reports when the start has finished or failed. The caller runs the frame loop.
class GameStartup {
   public:
    /// Throws if the content has no first scene, or one without `LaunchApp`.
    GameStartup();
    /// Returns true once the module `logic.main` has run. Throws, with the last error of the log, if the start has
    /// failed.
    bool isFinished();
    /// Throws, with the last error of the log, if the start has not finished. Called when the program ends.
    void requireFinished();

   private:
    bool mFinished = false;
    std::string mLastError;
    LogListener mListener;
};

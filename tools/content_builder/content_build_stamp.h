#pragma once
#include <string>

/// Tells whether the built content is up to date, by a stamp file with the size and time of each source file and each
/// built file. The content builder writes the stamp after a build without errors.
class ContentBuildStamp {
   public:
    /// Reads the state of the source files now, so that a file that is edited during the build is built again the next
    /// time.
    ContentBuildStamp(const std::string& content, std::string output, const std::string& settings);
    bool isUpToDate() const;
    void write() const;

   private:
    std::string state() const;
    const std::string mOutput, mSources;
};

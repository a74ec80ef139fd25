#pragma once
#include <string>

/// Tells whether a folder of content lies packed as it is now, with nothing wrong in it: it is a list of all files that the packer
/// read or made, with their sizes and times.
class ContentBuildStamp {
   public:
    /// Looks at the content at once: what is edited while it is packed counts for the next time.
    ContentBuildStamp(const std::string& content, std::string packed, const std::string& settings);
    bool isUpToDate() const;
    void write() const;

   private:
    std::string state() const;
    const std::string mOutput, mSources;
};

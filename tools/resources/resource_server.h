#pragma once
#include <memory>
#include <string>
#include <vector>

/// Serves a folder over http to this machine, from a thread of its own. Tests tell it to fail.
class ResourceServer {
   public:
    /// Port 0 takes a free one. Throws an IoError when the port is taken.
    explicit ResourceServer(const std::string& folder, int port = 0);
    ~ResourceServer();
    int port() const;
    std::string address() const;  ///< "http://127.0.0.1:4711/"

    /// From now on `file` is answered with this, whatever lies in the folder.
    void setResponse(const std::string& file, const std::string& body, int status = 200);
    /// The answer ends before all of the file was sent.
    void truncateResponse(const std::string& file);
    void clearFaults();                    ///< everything is answered as it should be again
    std::vector<std::string> takeRequestedFiles();  ///< the files that were asked for since the last call, in order

   private:
    struct Impl;
    std::unique_ptr<Impl> mImpl;
};

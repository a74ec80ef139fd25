#pragma once
#include <memory>
#include <string>
#include <vector>

/// Serves the files of a folder over HTTP on a loopback port, on its own thread. Tests can make it send wrong responses.
class ResourceServer {
   public:
    /// Port 0 uses a free port. Throws an IoError if the port is in use.
    explicit ResourceServer(const std::string& folder, int port = 0);
    ~ResourceServer();
    int port() const;
    std::string address() const;  ///< "http://127.0.0.1:4711/"

    /// Sends this response for `file` from now on, instead of the file in the folder.
    void setResponse(const std::string& file, const std::string& body, int status = 200);
    /// Closes the connection after half of the file from now on.
    void truncateResponse(const std::string& file);
    void clearFaults();  ///< undoes setResponse and truncateResponse for all files
    /// Returns the files that were requested since the last call, in their order.
    std::vector<std::string> takeRequestedFiles();

   private:
    struct Impl;
    std::unique_ptr<Impl> mImpl;
};

/*
 * Serves a folder through a mounted LocalWebServer, with a handler in front that records each
 * request and may replace the answer. The caller's thread changes the replacements while the
 * server's threads read them, so both sides take the same lock.
 */
#include "resource_server/resource_server.h"

#include <map>
#include <mutex>

#include "platform/files/storage.h"
#include "resource_server/local_web_server.h"

struct ResourceServer::Impl {
    struct Response {
        std::string body;
        int status = 200;
        bool isTruncated = false;
    };
    std::string folder;
    int port = 0;
    std::mutex lock;  // protects responses and requestedFiles
    std::map<std::string, Response> responses;
    std::vector<std::string> requestedFiles;
    LocalWebServer server;  // last, because its thread uses all of the above

    httplib::Server::HandlerResponse handle(const httplib::Request& request, httplib::Response& response) {
        // Drops the leading slash, so "/Header.bin" finds what was set for "Header.bin".
        const std::string file = request.path.substr(1);
        std::lock_guard hold(lock);
        requestedFiles.push_back(file);
        const auto found = responses.find(file);
        if (found == responses.end()) return httplib::Server::HandlerResponse::Unhandled;  // the server then sends the file
        response.status = found->second.status;
        // A copy, because the provider below runs after this method has returned and released the
        // lock.
        const std::string body = found->second.body;
        if (!found->second.isTruncated)
            response.set_content(body, "application/octet-stream");
        else
            response.set_content_provider(body.size(), "application/octet-stream",
                                          [body](size_t offset, size_t, httplib::DataSink& sink) {
                                              // The full size is announced but half is sent: of 10
                                              // bytes, 5 go out, and the next call, at offset 5,
                                              // returns false and breaks off the transfer.
                                              return offset == 0 && sink.write(body.data(), body.size() / 2);
                                          });
        return httplib::Server::HandlerResponse::Handled;
    }
};

ResourceServer::ResourceServer(const std::string& folder, int port) : mImpl(std::make_unique<Impl>()) {
    LocalWebServer& server = mImpl->server;
    mImpl->folder = folder + "/";
    if (!server.set_mount_point("/", folder)) throw IoError(folder + " is missing");
    server.set_tcp_nodelay(true);
    server.set_pre_routing_handler([this](const auto& request, auto& response) { return mImpl->handle(request, response); });
    // Starts last, since requests can arrive from here on and need the mount and the handler.
    mImpl->port = server.start(port);
}
// Defined here because unique_ptr needs the complete Impl to delete it.
ResourceServer::~ResourceServer() = default;

int ResourceServer::port() const { return mImpl->port; }
std::string ResourceServer::address() const { return "http://127.0.0.1:" + std::to_string(mImpl->port) + "/"; }

void ResourceServer::setResponse(const std::string& file, const std::string& body, int status) {
    std::lock_guard hold(mImpl->lock);
    mImpl->responses[file] = {body, status, false};
}

void ResourceServer::truncateResponse(const std::string& file) {
    std::lock_guard hold(mImpl->lock);
    // The body is read now, so later changes to the file in the folder do not show until
    // clearFaults.
    mImpl->responses[file] = {readFile(mImpl->folder + file).value(), 200, true};
}

void ResourceServer::clearFaults() {
    std::lock_guard hold(mImpl->lock);
    mImpl->responses.clear();
}

std::vector<std::string> ResourceServer::takeRequestedFiles() {
    std::lock_guard hold(mImpl->lock);
    // Reading and emptying under one lock keeps a request from being lost or returned twice.
    return std::exchange(mImpl->requestedFiles, {});
}

/*
 * Sends web requests to a small HTTP server in the same process and compares result, error text
 * and received bytes. The fixture registers the routes, starts the server and keeps its port, from
 * which here() makes addresses. Requests complete on their own, so the tests pass each one through
 * finished() before they read it. One test covers the kinds of result, the other the addresses
 * that must be refused.
 */
#include "platform/system/web_request.h"

#include "game_test.h"
#include "platform/files/storage.h"
#include "resource_server/local_web_server.h"

/// Tests of web requests against an HTTP server on this machine.
class WebTest : public GameTest {
   protected:
    using Result = WebRequest::Result;
    WebTest() {
        server.Get("/good", [](const auto&, auto& answer) { answer.set_content("text", "text/plain"); });
        server.Get("/moved", [](const auto&, auto& answer) { answer.set_redirect("/good"); });
        // An address of this machine that is not recognised as one.
        server.Get("/away", [this](const auto&, auto& answer) {
            // The port is read when a request arrives, so this route can be registered before
            // start() has returned the number.
            answer.set_redirect("http://[::ffff:127.0.0.1]:" + std::to_string(port) + "/good");
        });
        server.Get("/cut", [](const auto&, auto& answer) {
            // Announces 1000 bytes, sends 4 and aborts by returning false. The client must report
            // DataError but keep the "half" it received.
            answer.set_content_provider(1000, "text/plain", [](size_t, size_t, httplib::DataSink& sink) {
                sink.write("half", 4);
                return false;
            });
        });
        server.Post("/echo", [](const auto& request, auto& answer) {
            // Returns the content type and the body together, so a single comparison checks both.
            answer.set_content(request.get_header_value("Content-Type") + " " + request.body, "text/plain");
        });
        port = server.start();
    }
    // Waits without a time limit. The result refers into the request, so the caller's pointer must
    // outlive its use.
    static const WebRequest& finished(const std::shared_ptr<WebRequest>& request) {
        while (!request->done()) std::this_thread::yield();
        return *request;
    }
    std::string here(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port) + path; }

    // Declared before the server and therefore destroyed after it, because the /away route reads
    // it.
    int port = 0;
    LocalWebServer server;
};

TEST_F(WebTest, ReportsTheResult) {
    writeFile(path("packaged"), "text");
    // All requests are created before the first one is awaited, so they can overlap. A missing
    // file gives the same result as /none, which has no route.
    const std::tuple<std::shared_ptr<WebRequest>, Result, const char*> cases[] = {
        {WebRequest::get(here("/good")), Result::Success, "text"},
        {WebRequest::get(here("/moved")), Result::Success, "text"},
        {WebRequest::get(here("/none")), Result::ProtocolError, ""},
        {WebRequest::get(here("/cut")), Result::DataError, "half"},
        {WebRequest::get("http://127.0.0.1:1/good"), Result::ConnectionError, ""},
        {WebRequest::postJson(here("/echo"), "{}"), Result::Success, "application/json {}"},
        {WebRequest::fromFile(path("packaged")), Result::Success, "text"},
        {WebRequest::fromFile(path("missing")), Result::ProtocolError, ""},
    };
    for (const auto& [request, result, bytes] : cases) {
        EXPECT_EQ(finished(request).result(), result) << request->error();
        EXPECT_EQ(request->bytes, bytes);
        // The error text must be empty on success and filled for every other result.
        EXPECT_EQ(request->error().empty(), result == Result::Success);
    }
}

/// Plain HTTP is allowed only to this machine: others could replace the scripts that the game downloads.
TEST_F(WebTest, RefusesInsecureConnections) {
    const std::pair<std::string, const char*> cases[] = {
        {"ftp://127.0.0.1/a", "only http and https URLs are supported"},
        {"file:///etc/passwd", "only http and https URLs are supported"},
        {"http://example.com/a", "plain http is allowed for this machine only"},
        {"http://127.0.0.1@example.com/a", "plain http is allowed for this machine only"},
        {"http://localhost.example.com/a", "plain http is allowed for this machine only"},
        {"no address", "invalid URL"},
        {here("/away"), "plain http is allowed for this machine only"},
    };
    for (const auto& [address, reason] : cases) {
        const auto request = WebRequest::get(address);
        EXPECT_EQ(finished(request).result(), Result::ConnectionError) << address;
        EXPECT_THAT(request->error(), testing::HasSubstr(reason));
    }
}

#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/value.h"

// Services outside of the game: advertising, attribution, sign-ins, analytics. Each has a key in the build settings; an
// empty one leaves it off, and the game goes on without it.

struct ServiceResult {
    enum Kind { Done, Cancelled, Failed };
    Kind kind = Done;
    std::string error;
    std::map<std::string, std::string> values;  ///< of an account: "id", "name", "token", "permissions"
    std::string value(const std::string& name) const;
};

/// A service is asked by words and texts: all that a real one has to translate into its own calls.
class Service {
   public:
    using Callback = std::function<void(const ServiceResult&)>;
    virtual ~Service() = default;
    /// Asks for something. The reply runs on the main thread.
    void request(const std::string& what, const std::vector<std::string>& with = {}, Callback reply = {});
    virtual bool hasState(const std::string& state) const = 0;  ///< "ready", "started"
    /// Told of what happens unasked, on the main thread: an error or a place, and what it was about.
    std::function<void(const std::string& event, const std::string& detail, const std::string& info)> onEvent;

   protected:
    /// `reply` may be called from any thread.
    virtual void send(const std::string& what, const std::vector<std::string>& with, Callback reply) = 0;
};

/// "advertising", "attribution", "google", "facebook" or "firebase". On this machine none of them exists: a stand-in
/// takes the place of each.
Service& service(const std::string& name);

/// Remembers what it was asked and answers as it was told; what it was not told it cancels.
class FakeService : public Service {
   public:
    std::vector<std::string> requests;               ///< "login public_profile email"
    std::map<std::string, ServiceResult> results; ///< by the word that asks
    std::map<std::string, bool> states;
    bool hasState(const std::string& state) const override;

   protected:
    void send(const std::string& what, const std::vector<std::string>& with, Callback reply) override;
};
FakeService& fakeService(const std::string& name);
void resetServices();

/// Listens to reports of the game and its scripts, [name] or [name, key, value, ...], and passes them on as "report",
/// each with a log line that begins with `line`.
std::function<void(const Args&)> relayReports(const std::string& serviceName, const std::string& line);

/// The first letter of a name or id of a person, for log lines.
std::string masked(const std::string& secret);

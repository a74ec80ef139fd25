#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/value.h"

// Interfaces to external services: advertising, attribution, sign-in and analytics. Each has a key in the build
// settings; a service without a key is disabled.

/// The result of a request.
struct ServiceResult {
    enum Kind { Done, Cancelled, Failed };
    Kind kind = Done;
    std::string error;
    std::map<std::string, std::string> values;  ///< of a sign-in: "id", "name", "token", "permissions"
    std::string value(const std::string& name) const;
};

/// The interface to an external service. A request is a command with string arguments, which an implementation translates
/// into calls of its SDK.
class Service {
   public:
    using Callback = std::function<void(const ServiceResult&)>;
    virtual ~Service() = default;
    /// Sends a request. `reply` runs on the main thread, in a later frame.
    void request(const std::string& command, const std::vector<std::string>& arguments = {}, Callback reply = {});
    virtual bool hasState(const std::string& state) const = 0;  ///< "ready", "started"
    /// The listener for events that are not replies. The implementation must call it on the main thread. `detail` is an
    /// error or a placement, for example.
    std::function<void(const std::string& event, const std::string& detail, const std::string& info)> onEvent;

   protected:
    /// Sends a request to the SDK. The implementation may call `reply` on any thread.
    virtual void send(const std::string& command, const std::vector<std::string>& arguments, Callback reply) = 0;
};

/// Returns the service "advertising", "attribution", "google", "facebook" or "firebase". This project has only fake ones.
Service& service(const std::string& name);

/// A fake service for development and tests. Records the requests and returns the prepared results; a request without one
/// is cancelled.
class FakeService : public Service {
   public:
    std::vector<std::string> requests;             ///< command and arguments: "signIn public_profile email"
    std::map<std::string, ServiceResult> results;  ///< by command
    std::map<std::string, bool> states;
    bool hasState(const std::string& state) const override;

   protected:
    void send(const std::string& command, const std::vector<std::string>& arguments, Callback reply) override;
};
FakeService& fakeService(const std::string& name);
void resetServices();  ///< destroys all fake services

/// Returns a listener for events that report what players do: {name} or {name, key, value}. It sends each event to the
/// service as the command "report" and logs its name after `logPrefix`.
std::function<void(const Args&)> relayReports(const std::string& serviceName, const std::string& logPrefix);

/// Shortens a person's name or id to its first letter, for the log.
std::string masked(const std::string& secret);

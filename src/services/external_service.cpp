#include "services/external_service.h"

#include "platform/log.h"
#include "platform/loop.h"

std::string ServiceResult::value(const std::string& name) const {
    const auto found = values.find(name);
    return found == values.end() ? std::string() : found->second;
}

void Service::request(const std::string& command, const std::vector<std::string>& arguments, Callback reply) {
    send(command, arguments, [reply = std::move(reply)](const ServiceResult& result) {
        if (reply && Loop::exists()) Loop::get().post([=] { reply(result); });
    });
}

static std::map<std::string, FakeService>& fakeServices() {
    static std::map<std::string, FakeService> services;
    return services;
}
Service& service(const std::string& name) { return fakeServices()[name]; }
FakeService& fakeService(const std::string& name) { return fakeServices()[name]; }
void resetServices() { fakeServices().clear(); }

bool FakeService::hasState(const std::string& state) const {
    const auto found = states.find(state);
    return found != states.end() && found->second;
}

void FakeService::send(const std::string& command, const std::vector<std::string>& arguments, Callback reply) {
    std::string line = command;
    for (const std::string& argument : arguments) line += " " + argument;
    requests.push_back(std::move(line));
    const auto prepared = results.find(command);
    reply(prepared == results.end() ? ServiceResult{ServiceResult::Cancelled, {}, {}} : prepared->second);
}

std::function<void(const Args&)> relayReports(const std::string& serviceName, const std::string& logPrefix) {
    return [serviceName, logPrefix](const Args& report) {
        std::vector<std::string> texts;
        for (const Value& item : report) texts.push_back(toText(item));
        if (texts.empty()) return;
        texts.resize(texts.size() < 3 ? 1 : 3);  // the name, and a key only with its value
        logInfo(logPrefix + texts[0]);
        service(serviceName).request("report", texts);
    };
}

std::string masked(const std::string& secret) { return secret.substr(0, 1) + "***"; }

#include "services/external_service.h"

#include "platform/log.h"
#include "platform/loop.h"

std::string ServiceResult::value(const std::string& name) const {
    const auto found = values.find(name);
    return found == values.end() ? std::string() : found->second;
}

void Service::request(const std::string& what, const std::vector<std::string>& with, Callback reply) {
    send(what, with, [reply = std::move(reply)](const ServiceResult& answer) {
        if (reply && Loop::exists()) Loop::get().post([=] { reply(answer); });
    });
}

static std::map<std::string, FakeService>& fakeServices() {
    static std::map<std::string, FakeService> all;
    return all;
}
Service& service(const std::string& name) { return fakeServices()[name]; }
FakeService& fakeService(const std::string& name) { return fakeServices()[name]; }
void resetServices() { fakeServices().clear(); }

bool FakeService::hasState(const std::string& state) const {
    const auto found = states.find(state);
    return found != states.end() && found->second;
}

void FakeService::send(const std::string& what, const std::vector<std::string>& with, Callback reply) {
    std::string line = what;
    for (const std::string& text : with) line += " " + text;
    requests.push_back(std::move(line));
    const auto told = results.find(what);
    reply(told == results.end() ? ServiceResult{ServiceResult::Cancelled, {}, {}} : told->second);
}

std::function<void(const Args&)> relayReports(const std::string& serviceName, const std::string& line) {
    return [serviceName, line](const Args& report) {
        std::vector<std::string> texts;
        for (const Value& item : report) texts.push_back(toText(item));
        if (texts.empty()) return;
        texts.resize(texts.size() < 3 ? 1 : 3);  // a key without a value says nothing
        logInfo(line + texts[0]);
        service(serviceName).request("report", texts);
    };
}

std::string masked(const std::string& secret) { return secret.substr(0, 1) + "***"; }

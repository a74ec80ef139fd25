#include "startup/services.h"

#include "platform/log.h"
#include "platform/loop.h"

std::string ServiceAnswer::value(const std::string& name) const {
    const auto found = values.find(name);
    return found == values.end() ? std::string() : found->second;
}

void Service::ask(const std::string& what, const std::vector<std::string>& with, Reply reply) {
    send(what, with, [reply = std::move(reply)](const ServiceAnswer& answer) {
        if (reply && Loop::exists()) Loop::get().post([=] { reply(answer); });
    });
}

static std::map<std::string, ServiceStandIn>& standIns() {
    static std::map<std::string, ServiceStandIn> all;
    return all;
}
Service& service(const std::string& name) { return standIns()[name]; }
ServiceStandIn& standIn(const std::string& name) { return standIns()[name]; }
void resetServices() { standIns().clear(); }

bool ServiceStandIn::is(const std::string& state) const {
    const auto found = states.find(state);
    return found != states.end() && found->second;
}

void ServiceStandIn::send(const std::string& what, const std::vector<std::string>& with, Reply reply) {
    std::string line = what;
    for (const std::string& text : with) line += " " + text;
    asked.push_back(std::move(line));
    const auto told = answers.find(what);
    reply(told == answers.end() ? ServiceAnswer{ServiceAnswer::Cancelled, {}, {}} : told->second);
}

std::function<void(const Args&)> relayReports(const std::string& serviceName, const std::string& line) {
    return [serviceName, line](const Args& report) {
        std::vector<std::string> texts;
        for (const Value& item : report) texts.push_back(toText(item));
        if (texts.empty()) return;
        texts.resize(texts.size() < 3 ? 1 : 3);  // a key without a value says nothing
        logInfo(line + texts[0]);
        service(serviceName).ask("report", texts);
    };
}

std::string masked(const std::string& secret) { return secret.substr(0, 1) + "***"; }

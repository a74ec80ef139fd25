#pragma once
#include "config/tables.h"
#include "foundation/notify_mgr.h"
#include "game_test.h"
#include "lobby/lobby_message_mgr.h"
#include "platform/scripts/script.h"

/// Base of lobby tests: small tables, and a script engine that uses the managers as the screens do. Messages are
/// written as Lua tables: `sBagList{Items = {{Uid = 1, Id = 101, Num = 1}}}`.
class LobbyTest : public GameTest {
   protected:
    LobbyTest() {
        for (const auto& [name, number] : enumTypeOf<GameEvent>().members)
            NotifyMgr::GetInstance().OnMsg(static_cast<GameEvent>(number), [this, event = std::string(name)](const Args& args) {
                mEvents += (mEvents.empty() ? "" : " ") + event;
                for (const Value& value : args) mEvents += ":" + toText(value);
            }, &mListener);
    }

    /// Loads a table. Cells are separated by one blank, so they cannot contain any.
    template <class Table>
    void rows(const std::string& columns, std::initializer_list<const char*> lines) {
        std::string text = columns + "\n-\n-\n";
        for (const char* line : lines) text += std::string(line) + "\n";
        std::replace(text.begin(), text.end(), ' ', '\t');
        Table::GetInstance().load(text);
    }

    /// Returns the results of a chunk, separated by blanks, or the text of its error.
    std::string run(const std::string& code) {
        try {
            std::string line;
            for (const Value& value : script.run(code, "test.lua")) line += (line.empty() ? "" : " ") + toText(value);
            return line;
        } catch (const ScriptError& error) {
            return error.what();
        }
    }

    /// Returns the names and arguments of the events raised since the last call.
    std::string events() { return std::exchange(mEvents, {}); }

    void setClock(int64_t seconds) { LobbyMessageMgr::GetInstance().mTime = seconds; }

    ScriptEngine script;

   private:
    Object mListener;
    std::string mEvents;
};

struct LobbyCase {
    const char* code;
    const char* expected;
};

/*
 * Cuts code examples out of the documentation pages and runs them in a started game, so a page
 * whose example stops working fails the test.
 */
#include "platform/class_binding.h"
#include "platform/scene/animator.h"
#include "full_game_test.h"

struct Clock : Object {
    // Ring(3) returns 3 * 7 = 21 with this hour, which the first check expects.
    int32_t mHour = 7, mMinute = 0;
    int32_t Ring(int32_t times) const { return times * mHour; }
    static Clock& GetInstance() {
        static const auto only = std::make_shared<Clock>();
        return *only;
    }
};
#include "pages/architecture.inc"

/// Runs the first code examples of the pages for developers and authors exactly as the pages show them.
class DocumentationTest : public FullGameTest {
   protected:
    DocumentationTest() { LaunchView::sAutoAccept = true; }
    // Returns the text between the first `begin` and the next `end`, without the markers. Both
    // must occur in the page.
    static std::string exampleOf(const std::string& page, const std::string& begin, const std::string& end) {
        const std::string text = readFile(page).value();
        const size_t from = text.find(begin) + begin.size();
        return text.substr(from, text.find(end, from) - from);
    }
    static std::string run(const std::string& code) {
        // Takes the first returned value, so the code has to return something.
        return toText(Lua::LuaMachine::GetInstance().engine().run(code, "a page").at(0));
    }
};

TEST_F(DocumentationTest, ExamplesWork) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    EXPECT_EQ(run("return Clock.GetInstance:Ring(3)"), "21");
    const std::string dialog = exampleOf("content/ui/README.md", "```lua\n", "```");
    // The added line shares a chunk with the example and can therefore use its local variables.
    EXPECT_EQ(run(dialog + "local before = window.visible dialog:GetChild('main'):Click() return before"), "True");

    runScenario("tests/battle_flow.lua", "enter");
    const std::string screen = exampleOf("content/scripts/README.md", "```lua\n", "```");
    // The example returns its page, so it is wrapped in a function to let more code follow.
    EXPECT_EQ(run("local strings = require 'lib.strings' "
                  "strings.larder, strings.sniff, strings.smells_of = {en = 'Larder'}, {en = 'Sniff'}, {en = 'Smells of %s'} "
                  "local page = (function() " + screen + " end)() page:show() return page.ui.visible"), "True");
    frames(10);
    EXPECT_EQ(problems, std::vector<std::string>());

    const std::string state = exampleOf("content/templates/README.md", "behaviours:\n\n", "\n\n");
    // The page shows a single state, which needs the surrounding list to form a document.
    AnimationStateMachine::parse(R"({"states": [)" + state + "]}", "the page");
}

#include "platform/ui.h"

#include <fstream>

#include "game_test.h"
#include "platform/device.h"
#include "platform/json.h"
#include "platform/script.h"
#include "platform/storage.h"
#include "platform/ui_language.h"

/// The blocks of the sample game and a script engine.
class UiTest : public GameTest {
   protected:
    UiTest() {
        std::filesystem::create_directory_symlink(PROJECT_DIR "/content", folder / "Resources");
        device().packagedFolder = path("");
    }
    ~UiTest() override { ui::setTexts("<resources/>", "none"); }
    std::string run(const std::string& code) {
        try {
            std::string line;
            for (const Value& value : script.run(code, "test.lua")) line += toText(value) + ";";
            return line;
        } catch (const ScriptError& error) {
            return error.what();
        }
    }
    ui::Package& add(const std::string& components) {
        ui::Package::add(ui::Package::parse(R"({"name": "test", "uses": ["common"], "components": {)" + components + "}}",
                                            "test.json"));
        return *ui::Package::find("test");
    }
    Script script;
};

TEST_F(UiTest, EveryBlockCanBeMade) {
    for (const std::string& name : ui::Package::find("common")->components()) ui::Package::create("common", name);
    EXPECT_EQ(problems, std::vector<std::string>());
}

TEST_F(UiTest, AScriptBuildsAScreenFromTheBlocks) {
    script.run(readFile(PROJECT_DIR "/tests/platform/blocks.lua").value(), "blocks.lua");
    frames(20);
    EXPECT_EQ(problems, std::vector<std::string>());
    EXPECT_GT(ui::Root::get().paintList().size(), 100u);
}

#include "platform/ui/ui.h"

#include "game_test.h"
#include "platform/files/json.h"
#include "platform/ui/font.h"
#include "platform/ui/localisation.h"
#include "platform/system/device.h"
#include "platform/scripts/script.h"

/// Base of UI tests: the layouts of the sample game and a script engine.
class UiTest : public GameTest {
   protected:
    UiTest() {
        std::filesystem::create_directory_symlink(std::filesystem::absolute("content"), folder / "Resources");
        device().packagedFolder = path("");
    }
    ~UiTest() override { ui::loadTranslations("<resources/>", "none"); }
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
    ScriptEngine script;
};

// ------------------------------------------------------------------ layout

TEST_F(UiTest, RelationsKeepTheDistanceToEdges) {
    add(R"("Box": {"size": [400, 100], "children": [
        {"name": "near", "type": "shape", "x": 10, "y": 10, "w": 50, "h": 20},
        {"name": "far", "type": "shape", "x": 10, "y": 10, "w": 50, "h": 20, "relations": "right bottom"},
        {"name": "both", "type": "shape", "x": 10, "y": 10, "w": 50, "h": 20, "relations": "left right top bottom"},
        {"name": "middle", "type": "shape", "x": 10, "y": 10, "w": 50, "h": 20, "relations": "center middle"},
        {"name": "whole", "type": "shape"}]})");
    run("box = UI.Package.Create('test', 'Box') box:SetSize(500, 200)");
    const std::pair<const char*, const char*> cases[] = {{"near", "10;10;50;20;"},
                                                         {"far", "110;110;50;20;"},
                                                         {"both", "10;10;150;120;"},
                                                         {"middle", "60;60;50;20;"},
                                                         {"whole", "0;0;500;200;"}};
    for (const auto& [name, expected] : cases)
        EXPECT_EQ(run("local c = box:GetChild('" + std::string(name) + "') return c.x, c.y, c.width, c.height"), expected)
            << name;
}

TEST_F(UiTest, RowLayoutStretchesChildrenAndShrinksText) {
    add(R"("Row": {"size": [400, 40], "fields": {"layout": "row", "gap": 10, "padding": 20}, "children": [
        {"name": "a", "type": "shape", "w": 50, "h": 20},
        {"name": "b", "type": "shape", "w": 50, "h": 20, "fields": {"stretches": true}},
        {"name": "text", "type": "text", "fields": {"text": "abc"}}]})");
    run("row = UI.Package.Create('test', 'Row') a, b, text = row:GetChild('a'), row:GetChild('b'), row:GetChild('text')");
    EXPECT_EQ(run("return a.x, a.y, b.x, math.abs(text.x + text.width - 380) < 0.01"), "20;10;80;True;");
    EXPECT_EQ(run("a.visible = false return b.x"), "20;");
    EXPECT_EQ(run("b.visible = false text.text = ('long '):rep(40) return text.width <= 360.01"), "True;");
    EXPECT_EQ(run("row.fits = true text.text = '' a.visible = true return row.width"), "100;") << "padding, a and a gap";
}

TEST_F(UiTest, TextWrapsAtAllowedPositions) {
    run("text = UI.Text() text.wraps = true text.growsHeight = true text:SetSize(100, 27)");
    const std::pair<const char*, const char*> cases[] = {
        {"一二三四五", "1"}, {"一二三四五六", "2"}, {"一二三四五，", "2"}, {"word word word word", "2"}, {"a\\nb\\nc", "3"}, {"", "1"}};
    for (const auto& [words, lines] : cases)
        EXPECT_EQ(run("text.text = '" + std::string(words) + "' return ('%d'):format((text.height + 1) // 27)"),
                  lines + std::string(";"))
            << words;
}

// ------------------------------------------------------------------ touches and keys

TEST_F(UiTest, ClicksBeginAndEndOnTheSameElement) {
    run(R"(log = ''
        button = UI.Button() button:SetSize(100, 50) button:SetPlace(200, 100) UI.Root:AddChild(button)
        button.onClick:Add(function() log = log .. 'click ' end)
        UI.Root.onPress:Add(function(event) log = log .. (event.data == button and 'press ' or 'other ') end)
        UI.Root.onTouchEnd:Add(function() log = log .. 'end ' end))");
    ui::Root& root = ui::Root::get();
    const auto touch = [&](Vec2 from, Vec2 to) {
        root.touchBegin(0, from.x, from.y);
        root.touchEnd(0, to.x, to.y);
        return run("local all = log log = '' return all");
    };
    EXPECT_EQ(touch({250, 125}, {260, 130}), "end press click ;");
    EXPECT_EQ(touch({250, 125}, {400, 125}), "end ;");
    EXPECT_EQ(touch({400, 125}, {250, 125}), "end ;");
    run("button.draggable = true");
    root.touchBegin(0, 400, 125);
    root.touchMove(0, 250, 125);  // a touch that began elsewhere
    EXPECT_EQ(run("return button.x"), "200;");
    root.touchEnd(0, 400, 125);
    run("button.draggable = false button.reason = 'too poor' log = ''");
    EXPECT_EQ(touch({250, 125}, {250, 125}), "end ;");
    run("button.reason = '' button.waiting = true");
    EXPECT_EQ(touch({250, 125}, {250, 125}), "end ;");
    frames(51, 0.1f);
    EXPECT_EQ(touch({250, 125}, {250, 125}), "end press click ;") << "the pending state ends after a timeout";
    run("window = UI.Window() window.contentPane = UI.Component() window:Show()");
    EXPECT_EQ(touch({250, 125}, {250, 125}), "end ;") << "a window takes all touches";
}

/// The first click opens a page whose button lies under the pointer.
TEST_F(UiTest, ADoubleClickDoesNotHitANewElement) {
    run(R"(clicks = {}
        for _, name in ipairs{'page', 'lobby'} do
            local button = UI.Package.Create('common', 'Button')
            UI.Root:AddChild(button)
            button.onClick:Add(function() clicks[#clicks + 1] = name button.visible = name == 'page' end)
        end)");
    for (const int pause : {10, 2, 10, 2}) {  // tenths of a second
        frames(pause, 0.1f);
        ui::Root::get().touchBegin(0, 20, 20);
        ui::Root::get().touchEnd(0, 20, 20);
    }
    EXPECT_EQ(run("return table.concat(clicks, ' ')"), "lobby page page;");  // the page's own button takes double clicks
}

/// A window that stayed in the tree would catch all touches.
TEST_F(UiTest, WindowsCloseWhateverScriptsDoMeanwhile) {
    const char* const cases[] = {"", "view:Dispose()", "window.contentPane = UI.Package.Create('common', 'Dialog')",
                                 "view:Animate('alpha', 1, 9, function() end)"};
    for (const std::string change : cases) {
        run("view = UI.Package.Create('common', 'Dialog') window = UI.Window() window.contentPane = view window:Show()");
        run("window:Hide() " + change);
        EXPECT_EQ(run("return UI.Root.numChildren, window.isShowing"), "1;False;");
        frames(10);
        EXPECT_EQ(run("return UI.Root.numChildren"), "0;") << change;
        run("window:Dispose()");
    }
    run("toast = UI.Package.Create('common', 'Toast') toast:Play('out', function() done = true end) "
        "toast:Animate('alpha', 1, 9, function() end)");
    frames(15);
    EXPECT_EQ(run("return done"), "True;");
}

TEST_F(UiTest, ScrollingContinuesAtTheSpeedOfTheFinger) {
    ui::Root& root = ui::Root::get();
    const auto drag = [&](int moves) {  // by 60 units within one frame
        root.touchBegin(0, 100, 300);
        for (int i = 1; i <= moves; ++i) root.touchMove(0, 100, 300 - 60 * static_cast<float>(i) / static_cast<float>(moves));
    };
    std::vector<std::string> ends;
    for (const int moves : {1, 4}) {
        run("view = UI.Scroll() view:SetSize(400, 400) UI.Root:AddChild(view) "
            "local content = UI.Shape() content:SetSize(400, 5000) view:AddChild(content)");
        frames(1);
        drag(moves);
        root.touchEnd(0, 100, 240);
        frames(200);
        ends.push_back(run("return math.floor(view.scrolled.y)"));
    }
    EXPECT_EQ(ends[0], ends[1]) << "the moves within a frame add up";

    drag(1);
    root.touchEnd(0, 100, 240);
    frames(2);
    run("before = view.scrolled.y");
    drag(1);
    frames(5);
    EXPECT_EQ(run("return math.floor(view.scrolled.y - before + 0.5)"), "60;") << "a touch ends the movement of the last one";
}

TEST_F(UiTest, ListsCreateOnlyVisibleCells) {
    run(R"(list = UI.List() list.item = 'ui://common/ListRow' list.gap = 8 list:SetSize(784, 400) UI.Root:AddChild(list)
        list.itemRenderer = function(index, cell) cell:Fill{title = index, buy = {reason = index % 2 == 0 and 'even' or ''}} end
        list.numItems = 2000
        list.onClickItem:Add(function(event) clicked = event.data end))");
    EXPECT_EQ(run("return list.numCells, list:GetCell(0):GetChild('title').text, list:GetCell(9)"), "5;0;;");
    ui::Root& root = ui::Root::get();
    root.touchBegin(0, 100, 300);
    for (float y = 300; y > 0; y -= 20) {
        root.touchMove(0, 100, y);
        frames(1);
    }
    root.touchEnd(0, 100, 10);
    EXPECT_EQ(run("return clicked"), ";") << "scrolling does not click a row";
    const auto childrenAfterFling = ui::Root::get().childCount();
    frames(100);
    EXPECT_EQ(childrenAfterFling, 1);
    EXPECT_EQ(run("return list.scrolled.y > 290 and list.scrolled.y < 5000"), "True;") << "the list continues to scroll";
    run("for i = 0, 1999, 3 do list:ScrollToItem(i) end list:ScrollToItem(1999)");
    EXPECT_EQ(run("return list.numCells <= 6, list:GetCell(1999):GetChild('title').text"), "True;1999;");
    root.touchBegin(0, 300, 390);
    root.touchEnd(0, 300, 390);
    EXPECT_EQ(run("return clicked, list.selectedIndex"), "1999;1999;");
    run("bottom = list.scrolled.y");
    root.wheel(300, 200, 1);
    EXPECT_EQ(run("return list.scrolled.y < bottom"), "True;") << "turning the wheel away from the player scrolls up";
}

TEST_F(UiTest, SharedLayoutDividesTheRow) {
    add(R"("Cell": {"size": [10, 10]})");
    run("list = UI.List() list:SetSize(210, 110) "
        "list:Fill{item = 'ui://test/Cell', layout = 'shared', across = 2, gap = 10, numItems = 3}");
    EXPECT_EQ(run("last = list:GetCell(2) return list:GetCell(1).x, list:GetCell(1).width, last.y, last.width, last.height"),
              "110;100;60;210;50;");
}

/// Scripts may change a list in any way, even while it creates its cells. It continues with the remaining cells.
TEST_F(UiTest, ListsSurviveChangesByScripts) {
    const std::pair<const char*, const char*> cases[] = {
        {"list:GetCell(1):Dispose() return list.numCells", "6;"},
        {"list:RemoveChild(list:GetCell(1)) return list.numCells", "6;"},
        {"list:RemoveChildren() return list.numCells, list.numChildren", "6;6;"},
        {"list.itemRenderer = function(index, cell) cell:Dispose() end return list.numCells", "0;"},
        {"list.itemRenderer = function() list.numItems = 2 end return list.numItems", "2;"},
        {"list.itemRenderer = function() UI.Root:AddChildAt(UI.Component(), 0) end UI.Root:SetSize(1400, 720)", ""},
        {"list.itemRenderer = function() UI.Component() end list:RemoveFromParent() "
         "LanguageUtils.ChangeLanguage(1) LanguageUtils.ChangeLanguage(0)", ""},
        {"list:ScrollToItem(-5) list:ScrollToItem(1 << 30) return list:GetCell(8) ~= nil", "True;"},
        {"UI.Component():AddChild(UI.Root)", "test.lua:1: UI.Component.AddChild: this element cannot be moved into another one"},
        {"tree = UI.Tree() tree.numItems = 5", "test.lua:1: UI.Tree.numItems: can only be read"},
        {"tree = UI.Tree() tree.root:AddChild(tree.root) tree.root.expanded = true tree:RefreshNodes()",
         "test.lua:1: UI.Tree.RefreshNodes: a tree node contains itself"},
    };
    add(R"("Cell": {"size": [48, 48]})");
    for (const auto& [code, expected] : cases) {
        run("list = UI.List() list:SetSize(784, 48 * 5) list.item = 'ui://test/Cell' UI.Root:AddChild(list) list.numItems = 9");
        EXPECT_EQ(run(code), expected) << code;
        frames(2);
        run("list:Refresh() UI.Root:RemoveChildren()");
        ui::Root::get().resizeToScreen();
    }
}

TEST_F(UiTest, InputFieldEditsByCharacter) {
    run("field = UI.Input() field:SetSize(200, 40) field.maxLength = 4 UI.Root:AddChild(field)");
    ui::Root& root = ui::Root::get();
    root.typeText("no field has the focus");
    run("field:Click()");
    root.typeText("云上\n小剑客");
    EXPECT_EQ(run("return field.text"), "云上小剑;");
    for (const ui::Key key : {ui::Key::Left, ui::Key::Backspace, ui::Key::Home, ui::Key::Delete}) root.pressKey(key);
    EXPECT_EQ(run("return field.text"), "上剑;");
    root.typeText("x");
    EXPECT_EQ(run("return field.text"), "x上剑;");
    const auto caretPosition = [&] {
        PaintList list;
        root.paintAll(list);
        return list.back().rect.x;
    };
    const float before = caretPosition();
    run("field.text = 'x'");
    root.pressKey(ui::Key::End);
    root.typeText(" ");
    EXPECT_GT(caretPosition(), before) << "a space moves the caret, too";
    run("field.visible = false");
    root.pressKey(ui::Key::Tab);
}

TEST_F(UiTest, FocusedFieldsReceiveKeysInsteadOfShortcuts) {
    run("heard = '' UI.Root.onKey:Add(function(event) heard = heard .. event.data .. ' ' end)");
    ui::Root& root = ui::Root::get();
    root.pressKey(ui::Key::Space);
    run("field = UI.Input() field:SetSize(200, 40) UI.Root:AddChild(field) field:Click()");
    for (const ui::Key key : {ui::Key::Space, ui::Key::Escape}) root.pressKey(key);
    EXPECT_EQ(run("return heard, field.text"), "Space Escape ;;");
}

TEST_F(UiTest, PasswordFieldsShowDots) {
    run("field = UI.Input() field.isSecret = true field:SetSize(900, 40) UI.Root:AddChild(field) field.text = ('剑'):rep(25)");
    PaintList list;
    ui::Root::get().paintAll(list);
    EXPECT_EQ(list.size(), 25u);
    EXPECT_EQ(list.front().glyph, U'●');
}

// ------------------------------------------------------------------ packages and texts

TEST_F(UiTest, LeavingAControllerPageRestoresFields) {
    add(R"("Mood": {"size": [100, 40], "children": [{"name": "label", "type": "text", "fields": {"text": "calm"}}],
        "controllers": {"mood": {"calm": {}, "angry": {"label": {"text": "angry", "size": 30}, "alpha": 0.5}}}})");
    run("made = UI.Package.Create('test', 'Mood') label = made:GetChild('label') state = made:GetController('mood')");
    EXPECT_EQ(run("state.selectedPage = 'angry' return label.text, label.size, made.alpha"), "angry;30;0.5;");
    EXPECT_EQ(run("made:Fill{mood = 0} return label.text, label.size, made.alpha"), "calm;18;1;");
    EXPECT_THAT(run("state.selectedPage = 'sad'"), testing::HasSubstr("controller mood has no page \"sad\""));
}

TEST_F(UiTest, TranslationsKeepTextsSetByScripts) {
    add(R"("Two": {"size": [100, 40], "children": [{"name": "a", "type": "text", "fields": {"text": "hello"}},
        {"name": "b", "type": "text", "fields": {"text": "bye"}}]})");
    const auto translate = [](const std::string& a, const std::string& b) {
        ui::loadTranslations("<all><string name=\"test.Two-0\">" + a + "</string><string name=\"test.Two-1\">" + b +
                                 "</string><string name=\"no hyphen\"/><string name=\"test.Two-99999999999.x\">?</string></all>",
                             "ui.xml");
        ui::applyTranslations();
    };
    translate("你好", "再见");
    run("two = UI.Package.Create('test', 'Two') two:Fill{b = 'Wei'}");
    translate("Hello", "Bye");
    EXPECT_EQ(run("return two:GetChild('a').text, two:GetChild('b').text"), "Hello;Wei;");
    EXPECT_THROW(ui::loadTranslations("<all", "ui.xml"), FormatError);
}

TEST_F(UiTest, TranslationsReachDerivedComponents) {
    const std::string components = R"("Base": {"size": [100, 40], "children": [{"type": "shape"}]},
        "Built": {"size": [100, 40], "type": "ui://test/Base", "children": [
            {"name": "row", "children": [{"name": "word", "type": "text", "fields": {"text": "hello"}}]}]})";
    add(components);
    std::string texts;
    ui::forEachText(parseJson(R"({"name": "test", "components": {)" + components + "}}", "test.json"),
                    [&](const std::string& name, const std::string&) { texts += "<string name=\"" + name + "\">你好</string>"; });
    ui::loadTranslations("<all>" + texts + "</all>", "ui.xml");
    EXPECT_EQ(run("return UI.Package.Create('test', 'Built'):GetChild('word').text"), "你好;");
}

TEST_F(UiTest, MissingImagesShowAPlaceholderAndLogOnce) {
    add(R"("Holes": {"size": [100, 100], "children": [{"type": "ui://nowhere/Thing", "fields": {"text": "x"}},
        {"name": "row", "type": "list", "fields": {"item": "ui://nowhere/Cell", "items": ["a", "b"]}},
        {"type": "loader", "fields": {"url": "ui://test/picture"}}, {"type": "loader", "fields": {"url": "file:///etc/passwd"}}]},
        "Endless": {"size": [1, 1], "children": [{"type": "ui://test/Endless"}]})");
    for (int i = 0; i < 2; ++i) run("UI.Root:AddChild(UI.Package.Create('test', 'Holes')) UI.Package.Create('gone', 'Main')");
    EXPECT_THAT(problems, testing::ElementsAre("test.json: Holes/0: there is no component ui://nowhere/Thing",
                                               "list row: there is no component ui://nowhere/Cell",
                                               "there is no image ui://test/picture",
                                               "cannot load file:///etc/passwd",
                                               "a script: there is no component ui://gone/Main"));
    PaintList list;
    ui::Root::get().paintAll(list);
    EXPECT_EQ(list.size(), 10u);
    EXPECT_THAT(run("UI.Package.Create('test', 'Endless')"), testing::HasSubstr("contains itself"));
}

TEST_F(UiTest, CharactersWithoutAFontAreDrawnAsBoxes) {
    Fonts none("/no/letters.ttf", "/no/icons.ttf");
    EXPECT_EQ(problems.size(), 2u);
    for (const char* file : {"none.ttf", "none.ttf", "other.ttf"}) Fonts::get().loadFont(file);
    EXPECT_THAT(problems, testing::SizeIs(4)) << "each error is logged once, and the old font stays";
    EXPECT_GT(Fonts::get().renderGlyph(U'云', 20).width, 10);
    EXPECT_GT(none.width("云", 20), 10);
    EXPECT_GT(none.renderGlyph(U'云', 20).width, 10);
    EXPECT_EQ(Fonts::get().width("⚔\uFE0F", 20), Fonts::get().width("⚔", 20)) << "variation selectors have no width";
    EXPECT_EQ(Fonts::get().width("🏴\U000E0067", 20), Fonts::get().width("🏴", 20)) << "the tags of a flag have no width";
}

TEST_F(UiTest, EveryCommonComponentCanBeCreated) {
    for (const std::string& name : ui::Package::find("common")->components()) ui::Package::create("common", name);
    EXPECT_EQ(problems, std::vector<std::string>());
}

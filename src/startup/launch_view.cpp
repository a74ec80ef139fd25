/*
 * Turns the events of the update into what the player sees, and the player's clicks into commands.
 * `initData` stores the panel, subscribes to the events and connects the buttons, so it has to run
 * first. From then on event handlers only write texts and the target `mFillAmount`, while `update`
 * moves the visible bar towards that target frame by frame. Answers leave through the click
 * handlers: to the scene manager to begin the update, to the update manager to resume it, or to
 * the loop to quit. The panel can vanish before the component does, so the helpers test `mPanel`.
 */
#include "startup/launch_view.h"

#include <algorithm>
#include <cmath>

#include "config/language_utils.h"
#include "flow/scene_mgr.h"
#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "platform/ui/controller.h"
#include "platform/ui/shape.h"
#include "platform/system/device.h"
#include "platform/system/web_request.h"
#include "startup/hot_update_mgr.h"
#include "services/web_view_mgr.h"

bool LaunchView::sAutoAccept = false;

/// By `Status` and language: English, traditional and simplified Chinese. The game's translations are not loaded yet.
static constexpr const char* StatusTexts[][3] = {
    {"Checking local configuration file...", "正在解析本地配置檔..", "正在解析本地配置文件..."},
    {"Updating resources", "正在更新資源:", "正在更新资源:"},
    {"Some skills can control the launch direction.", "正在加載配置", "正在加载配置"},
    {"No connection. Trying again...", "連線失敗，正在重試...", "连接失败，正在重试..."},
    {"Cannot save the game's files. Is the disk full?", "無法儲存遊戲檔案，磁碟是否已滿？", "无法保存游戏文件，磁盘是否已满？"},
};

// Has the same column order as `StatusTexts`, because `language()` indexes both.
static constexpr const char* PageErrorTexts[] = {
    "This page cannot be opened here.", "這個頁面在這裡打不開。", "这个页面在这里打不开。"};

/// Returns the column in the tables above.
static int32_t language() {
    // Types 1 and 2 are used as columns directly. Each other value, also a negative one, falls
    // back to English and so cannot index outside the tables.
    const int32_t type = LanguageUtils::GetLanguageType();
    return type == 1 || type == 2 ? type : 0;
}

/// Returns whether an address may be opened outside of the game. As it may come from a server, only web pages and links
/// to the app store are allowed.
static bool canOpen(const std::string& address) {
    const bool isPage = isWebUrl(address) || address.starts_with("market://");
    if (!isPage) Log::w("this address is neither a web page nor a store link: \"", address, "\"");
    // `openUrl` is a callable that may be unset. `openInBrowser` calls it without a test, so its
    // callers ask this function first.
    return isPage && device().openUrl;
}

// Needs a `true` from `canOpen` beforehand. `opened` runs only if the page was really shown, which
// lets `OnClickQuit` keep the game open after a failure.
void LaunchView::openInBrowser(const std::string& address, std::function<void()> opened) {
    showNote("");
    // The component may be gone when the answer arrives, so the note is written only if `self`
    // still exists. The note includes the address, so the player can still read it when no browser
    // opens.
    device().openUrl(address, [self = Ref(this), address, opened](bool isShown) {
        if (!isShown && self) self->showNote(std::string(PageErrorTexts[language()]) + "\n" + address);
        if (isShown && opened) opened();
    });
}

void LaunchView::openPage(const std::string& address) {
    // On mobile devices a web page goes to the built-in view and needs no `openUrl`. A store link,
    // or any address on other devices, takes the next line.
    if (device().isMobile && isWebUrl(address)) return Plugins::WebViewTools::OpenUrl(address);
    canOpen(address) ? openInBrowser(address) : showNote(PageErrorTexts[language()]);
}

void LaunchView::showNote(const std::string& text) {
    if (ui::Element* const note = mPanel ? mPanel->child("note") : nullptr) note->setText(text);
}

void LaunchView::initData(UIPanel* panel) {
    // With a null panel the subscriptions are still made, but `mPanel` stays empty and the
    // handlers find nothing to draw on.
    if (panel) mPanel = panel->ui();
    const auto listen = [this](GameEvent event, auto handler) { NotifyMgr::GetInstance().OnMsg(event, handler, this); };
    listen(GameEvent::HotUpdateLocalOver, [this](const Args&) { onLocalOver(); });
    listen(GameEvent::HotUpdateRemoteTotal, [this](const Args& args) { setTotal(args); });
    listen(GameEvent::HotUpdateRemote, [this](const Args& args) { setProgress(args); });
    listen(GameEvent::HotUpdateRemoteDataNetwork, [this](const Args&) { setRemoteDataNetWork(); });
    listen(GameEvent::HotUpdateOver, [this](const Args&) { handleUpdateOver(); });
    listen(GameEvent::DownLoadApp, [this](const Args& args) { handleDownLoadApp(args); });
    listen(GameEvent::HotUpdateConnectError, [this](const Args&) { showStatus(NoConnection); });
    listen(GameEvent::HotUpdateFail, [this](const Args&) { showStatus(StorageFailed); });

    // A panel without one of these buttons makes `onClick` throw, so a renamed button is noticed
    // at the start and not at the first click.
    onClick("confirmPBtn", &LaunchView::OnClickPrivacy);
    onClick("cancelPBtn", &LaunchView::OnClickCancel);
    onClick("consumeBtn", &LaunchView::OnClickConsume);
    onClick("cancelBtn", &LaunchView::OnClickCancel);
    onClick("outBtn", &LaunchView::OnClickQuit);
    onClick("userBtn", &LaunchView::OnClickOpenUserUrl);
    onClick("privacyBtn", &LaunchView::OnClickYisi);
    ui::Root::get().on("onKey").add(this, [this](const ui::Event& event) {
        if (toText(event.data) == "Enter") clickHighlightedButton();
    });
    selectPage("cArea", language());  // has a page for each language
    if (const ui::Element* const title = mPanel ? mPanel->child("title") : nullptr) ui::Root::get().title = title->text();
    showStatus(Checking);
    // The target rises in stages: 0.2 here, 0.3 after the local check, 0.4 once the total is
    // known, then with the download up to 1.
    mFillAmount = 0.2f;
}

/// Returns null if the panel has been removed. Throws if the panel has no such element.
ui::Element* LaunchView::requireElement(const char* name) const {
    if (!mPanel) return nullptr;
    ui::Element* const found = mPanel->child(name);
    if (!found) throw NullReference(std::string("the launch screen has no ") + name);
    return found;
}

void LaunchView::onClick(const char* button, void (LaunchView::*handler)()) {
    if (ui::Element* const found = requireElement(button))
        found->on("onClick").add(this, [this, handler](ui::Event&) { (this->*handler)(); });
}

void LaunchView::clickHighlightedButton() const {
    // Stops at the first button for which `click` reports success, so one key press triggers one
    // action at most.
    for (const char* name : {"confirmPBtn", "consumeBtn", "outBtn"})  // only one of them is visible
        if (ui::Element* const button = mPanel ? mPanel->child(name) : nullptr; button && ui::Root::get().click(*button)) return;
}

// Pages are chosen by index: those of "state" must have the order of the enum `Page`, those of
// "cArea" the order of the language columns.
void LaunchView::selectPage(const char* controller, int page) {
    if (!mPanel) return;
    ui::Controller* const found = mPanel->controller(controller);
    if (!found) throw NullReference(std::string("the launch screen has no controller ") + controller);
    found->select(page);
}

void LaunchView::showStatus(Status status, const std::string& sizes) {
    // `status` is the row, so the enum `Status` and the table must keep the same order.
    const std::string text = StatusTexts[status][language()];
    // The space is left out if there are no sizes or if the text ends with a colon, as the Chinese
    // ones for `Updating` do. In English, "0KB/5MB" gives "Updating resources 0KB/5MB".
    if (ui::Element* const line = requireElement("loadProgress"))
        line->setText(text + (sizes.empty() || text.ends_with(':') ? "" : " ") + sizes);
}

bool LaunchView::autoAccepts(const char* question) {
    // Logs the question, as nobody may be there to see it. The callers then run the same handler
    // as the button, so both ways have the same effects.
    if (sAutoAccept) Log::d(question, " (accepted automatically)");
    return sAutoAccept;
}

/// Also sets the page's visibility, because some UI packages of the launch screen hide the page at first.
void LaunchView::showPrivacyPage(bool shows) {
    // Clears a message about a page that did not open, which would otherwise outlast the page it
    // belongs to.
    showNote("");
    selectPage("state", shows ? Privacy : Progress);
    if (ui::Element* const page = mPanel ? mPanel->child("privacy") : nullptr) page->setVisible(shows);
}

void LaunchView::OpenPrivacyPage() {
    // The page is shown before the automatic answer, because `OnClickPrivacy` hides it again; the
    // other way round it would stay open.
    showPrivacyPage(true);
    if (autoAccepts("Are the terms accepted?")) OnClickPrivacy();
}

void LaunchView::Release() { object().destroy(); }

/// Shows how much has been downloaded, also of the file that is arriving: on a slow connection one file can take minutes.
void LaunchView::showDownload(double kilobytes) {
    const bool hasTotal = totalNum > 0;  // false while scripts and tables are downloaded, before the bundles
    showStatus(Updating, getStr(kilobytes) + (hasTotal ? "/" + getStr(totalNum) : ""));
    // The download fills the range from 0.4 to 1: 1536 of 5120 kilobytes is 0.3, so the target
    // becomes 0.4 + 0.6 * 0.3 = 0.58. Without a total the division would have no meaning, so the
    // target stays.
    if (hasTotal) mFillAmount = 0.4f + static_cast<float>(0.6 * (kilobytes / totalNum));
}

/// Moves the progress bar to its target by a quarter of its length per second. The bar never moves back.
void LaunchView::update() {
    const HotUpdateMgr* const updater = HotUpdateMgr::TryGetInstance();
    // `arrived` can exceed 0 only if there is an updater, which is why the pointer is used below
    // without another test.
    if (const double arrived = updater ? updater->arrivedKilobytes() : 0; arrived > 0)
        showDownload(updater->curSizeProgress + arrived);
    auto* const bar = dynamic_cast<ui::Shape*>(requireElement("progressBar"));
    // The cast also gives null for a removed panel. Once the target is reached, the bar, the bird
    // and the percentage are left alone.
    if (!bar || mCurFillAmount >= mFillAmount) return;
    // A full bar takes four seconds at least. The last step may pass the target a little, so the
    // percentage below is capped at 100.
    mCurFillAmount += loop().time().dt * 0.25f;
    bar->fillAmount = mCurFillAmount;
    // The bird sits at the end of the filled part: with the bar at 100.7, a width of 400 and half
    // of it filled, x is 100 + 200 = 300.
    requireElement("bird")->setX(std::trunc(bar->x()) + bar->width() * mCurFillAmount);
    if (ui::Element* const percent = mPanel->child("percent"))
        percent->setText(fmt::format("{}%", std::min(100, toInt(mCurFillAmount * 100))));
}

std::string LaunchView::getStr(double kilobytes) {
    // For 1536 kilobytes this is 1572864 bytes, more than one MB; 157286400 / 1048576 is 150, and
    // times 0.01 gives "1.5MB". The comparison is strict, so exactly 1024 kilobytes reads
    // "1024KB", and 0 passes all units and reads "0B".
    const double bytes = kilobytes * 1024;
    constexpr std::pair<double, const char*> units[] = {{1 << 30, "GB"}, {1 << 20, "MB"}, {1 << 10, "KB"}};
    for (const auto& [size, name] : units)
        if (bytes > size) return fmt::format("{:.15g}{}", std::floor(bytes * 100 / size) * 0.01, name);
    return fmt::format("{:.15g}B", bytes);
}

// ------------------------------------------------------------------ events of the update

void LaunchView::onLocalOver() {
    mFillAmount = 0.3f;
    if (ui::Element* const version = mPanel ? mPanel->child("version") : nullptr)
        version->setText("v " + HotUpdateMgr::GetInstance().version());
}

void LaunchView::setTotal(const Args& args) {
    // Until this event the total is 0, which `showDownload` and `setProgress` take as unknown.
    totalNum = arg<double>(args, 0);
    if (ui::Element* const line = requireElement("loadProgress")) line->setVisible(true);  // some UI packages hide it at first
    showStatus(Updating, "0KB/" + getStr(totalNum));
    mFillAmount = 0.4f;
}

void LaunchView::setProgress(const Args& args) {
    showDownload(arg<double>(args, 0));
    // Without a total `showDownload` cannot work out a fraction, so the bar simply heads for its
    // end.
    if (totalNum <= 0) mFillAmount = 1;
}

void LaunchView::setRemoteDataNetWork() {
    if (ui::Element* const page = requireElement("dataNetWorkPage")) page->setVisible(true);
    if (autoAccepts("May mobile data be used?")) OnClickConsume();
}

void LaunchView::handleUpdateOver() {
    showStatus(Loading);
    mFillAmount = 1;
}

void LaunchView::handleDownLoadApp(const Args& args) {
    selectPage("state", NewApplication);
    // An event without arguments keeps the address that was set before.
    if (!args.empty()) mAppUrl = toText(args[0]);
    Log::d("打开错误页面appurl=", mAppUrl);
    if (autoAccepts("There is a newer version of the program. Shall it be fetched?")) OnClickQuit();
}

// ------------------------------------------------------------------ buttons

void LaunchView::OnClickPrivacy() {
    // Consent is saved before the update begins, so it is not asked for again if the program ends
    // during the download.
    settings().set("privacy", int64_t{1});
    settings().save();
    showPrivacyPage(false);
    SceneMgr::GetInstance().SendMsg(ESceneEvent::BeginHotUpdate);
}

void LaunchView::OnClickConsume() {
    if (ui::Element* const page = requireElement("dataNetWorkPage")) page->setVisible(false);
    HotUpdateMgr::GetInstance().Resume();
}

void LaunchView::OnClickCancel() { loop().quit(); }

/// Never uses the web view for the download page, because the view would close with the game.
void LaunchView::OnClickQuit() {
    // Captures nothing and fetches the loop anew, so it can still run after the component is gone.
    const auto quit = [] { Loop::get().quit(); };
    // With a usable address the game quits only after the browser has opened; if that fails, it
    // stays and shows the address. Otherwise it quits at once.
    canOpen(mAppUrl) ? openInBrowser(mAppUrl, quit) : quit();
}

void LaunchView::OnClickOpenUserUrl() { openPage(BuildSettings::get().text("termsUrl")); }
void LaunchView::OnClickYisi() { openPage(BuildSettings::get().text("privacyUrl")); }

static ClassBinding<LaunchView, Component> launchView("LaunchView", {});

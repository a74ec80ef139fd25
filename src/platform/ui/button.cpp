/*
 * Keeps a button's enabled, pressed, selected and waiting flags and shows them through the
 * optional controllers. Touch events and setters change the flags, then showState derives a single
 * page from them, so code that changes a flag read there has to call it afterwards. Timers end a
 * wait and recognise their own by its id.
 */
#include "platform/ui/button.h"

#include "platform/ui/controller.h"
#include "platform/ui/root.h"
#include "platform/ui/loader.h"
#include "platform/ui/binding_helpers.h"
#include "platform/loop.h"

namespace ui {

std::string Button::url() const {
    const auto* icon = dynamic_cast<const Loader*>(child("icon"));
    return icon ? icon->url() : "";
}
void Button::setUrl(const std::string& url) {
    if (Element* icon = child("icon")) icon->setUrl(url);
}

void Button::setEnabled(bool enabled) {
    mEnabled = enabled;
    showState();
}
// An empty text also undoes an earlier setEnabled(false), while setEnabled(true) leaves the text
// as it is.
void Button::setReason(const std::string& reason) {
    setChildText("reason", reason);
    setEnabled(reason.empty());
}
void Button::setSelected(bool selected) {
    mSelected = selected;
    if (Controller* pages = controller("selected")) pages->select(selected);
}

void Button::setWaiting(bool waits) {
    if (waits == waiting()) return;
    static int sLastWait = 0;
    // A new id outdates the timers of earlier waits. If wait 1 ends after 1 s and wait 2 begins at
    // 2 s, the first timeout finds 2 in mWait at 5 s and does nothing; wait 2 runs until 7 s.
    mWait = waits ? ++sLastWait : 0;
    mShowsWait = false;
    showState();
    if (!waits) return;
    constexpr float ShownAfter = 0.15f;  // avoids flicker when the reply is quick
    Loop::get().delay(ShownAfter, this, [this, wait = mWait] {
        if (wait != mWait) return;
        mShowsWait = true;
        showState();
    });
    Loop::get().delay(ReplyTimeout, this, [this, wait = mWait] {
        if (wait == mWait) setWaiting(false);
    });
}

void Button::showState() {
    Controller* pages = controller("state");
    if (!pages) return;
    // Waiting outranks disabled, and disabled outranks pressed.
    const char* page = mShowsWait ? "waiting" : !mEnabled ? "disabled" : mPressed ? "pressed" : "normal";
    pages->selectPage(pages->hasPage(page) ? page : "normal");
}

void Button::handleEvent(Event& event) {
    Group::handleEvent(event);
    // A press that began before the button was disabled still gets its moves and its end, or
    // mPressed would stay true.
    if (ignoresClicks() && !mPressed) return;
    if (event.type == "onTouchBegin") {
        event.captureTouch();
        mPressed = true;
    } else if (event.type == "onTouchMove") {
        // Sliding off releases the button; sliding back presses it again as long as isClick holds.
        mPressed = event.isClick && bounds().contains(toLocal({event.x, event.y}));
    } else if (event.type == "onTouchEnd") {
        mPressed = false;
    } else if (event.type == "onClick" && toggles) {
        setSelected(!mSelected);
        dispatch("onChanged");
    }
    showState();
}
}  // namespace ui

using namespace ui;

static ClassBinding<Button, Group> button("UI.Button", {
    {"new", &ui::createElement<Button>},
    {"icon", property(&Button::url, &Button::setUrl)},
    {"detail", property(&Button::detail, +[](Button& b, const Value& text) { b.setDetail(toText(text)); })},
    {"reason", property(&Button::reason, +[](Button& b, const Value& text) { b.setReason(toText(text)); })},
    {"enabled", property(&Button::enabled, &Button::setEnabled)},
    {"waiting", property(&Button::waiting, &Button::setWaiting)},
    {"selected", property(&Button::selected, &Button::setSelected)},
    {"toggles", &Button::toggles},
    UI_EVENT(onChanged),
});

#include "platform/interface/window.h"

#include "platform/interface/root.h"
#include "platform/interface/table.h"

namespace ui {

void Window::setContentPane(Group* content) {
    if (mContent) mContent->dispose();
    mContent = content;
    if (!content) return;
    setSize(content->width(), content->height());
    add(content);
    content->setPlace(0, 0);
    content->setRelations("left right top bottom");
}

void Window::center() {
    const Root& root = Root::get();
    setPlace((root.width() - width()) / 2, (root.height() - height()) / 2);
    setRelations("center middle");
}

void Window::show() {
    mLeaving = false;
    Root::get().add(this);
    if (width() < Root::get().width()) center();
    if (mContent) mContent->play("in");
}

void Window::hide() {
    if (!isShowing()) return;
    mLeaving = true;
    const auto leave = [this, self = Ref<Window>(this)] {
        if (self && mLeaving) removeFromParent();
    };
    if (mContent)
        mContent->play("out", leave);
    else
        leave();
}

void Window::paint(PaintList& list, const Place& place) const {
    if (modal && !mLeaving) {
        Quad behind;
        behind.rect = behind.clip = place.clip;
        behind.top = behind.bottom = place.faded(veil);
        list.push_back(behind);
    }
    Group::paint(list, place);
}

Element* Window::hit(Vec2 local) {
    Element* found = mLeaving ? nullptr : Group::hit(local);
    return found || !modal ? found : this;
}

void Window::react(Event& event) {
    Group::react(event);
    if (event.type == "onClick" && event.initiator.get() == this) dispatch("onClickOutside");
}
}  // namespace ui

using namespace ui;

static Define<Window, Group> window("UI.Window", {
    {"new", &ui::make<Window>},
    {"modal", &Window::modal},
    {"veil", &Window::veil},
    {"contentPane", getter(&Window::contentPane, &Window::setContentPane)},
    {"isShowing", getter(&Window::isShowing)},
    {"Show", &Window::show},
    {"Hide", &Window::hide},
    {"Center", &Window::center},
    UI_EVENT(onClickOutside),
});

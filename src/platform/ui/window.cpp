#include "platform/ui/window.h"

#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"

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
    mIsClosing = false;
    Root::get().add(this);
    if (width() < Root::get().width()) center();
    if (mContent) mContent->play("in");
}

void Window::hide() {
    if (!isShowing()) return;
    const float seconds = mContent ? mContent->play("out") : 0;
    if (seconds <= 0) return removeFromParent();
    mIsClosing = true;
    // A callback of the content would be lost if a script disposed the content before the end of its transition.
    Root::get().tweens().callAfter(*this, seconds, [this] {
        if (mIsClosing) removeFromParent();
    });
}

void Window::paint(PaintList& list, const PaintContext& context) const {
    if (modal && !mIsClosing) {
        Quad background;
        background.rect = background.clip = context.clip;
        background.top = background.bottom = context.withOpacity(veil);
        list.push_back(background);
    }
    Group::paint(list, context);
}

Element* Window::hitTest(Vec2 local) {
    // A modal window that fades out still catches touches: the player may click twice.
    Element* found = mIsClosing ? nullptr : Group::hitTest(local);
    return found || !modal ? found : this;
}

void Window::handleEvent(Event& event) {
    Group::handleEvent(event);
    if (event.type == "onClick" && event.initiator.get() == this) dispatch("onClickOutside");
}
}  // namespace ui

using namespace ui;

static ClassBinding<Window, Group> window("UI.Window", {
    {"new", &ui::createElement<Window>},
    {"modal", &Window::modal},
    {"veil", &Window::veil},
    {"contentPane", property(&Window::contentPane, &Window::setContentPane)},
    {"isShowing", property(&Window::isShowing)},
    {"Show", &Window::show},
    {"Hide", &Window::hide},
    {"Center", &Window::center},
    UI_EVENT(onClickOutside),
});

#pragma once
#include "platform/ui/group.h"

namespace ui {

/// A push button or toggle. The component in the package defines its look; each of these parts is optional:
/// - children "label", "icon", "detail" (second line) and "reason" (replaces "detail" while the button is disabled)
/// - a controller "state" with the pages "normal", "pressed", "disabled" and "waiting"
/// - a controller "selected" with the pages "no" and "yes"
class Button : public Group {
   public:
    Button() { opaque = true; }
    static constexpr float ReplyTimeout = 5;  ///< seconds after which `waiting` ends by itself

    std::string detail() const { return childText("detail"); }
    void setDetail(const std::string& text) { setChildText("detail", text); }
    std::string url() const;
    void setUrl(const std::string& url) override;

    bool enabled() const { return mEnabled; }
    void setEnabled(bool enabled);
    /// Explains why the button is disabled. Setting a text disables the button, an empty one enables it.
    std::string reason() const { return childText("reason"); }
    void setReason(const std::string& reason);
    /// True while the button waits for a server's reply. It ignores
    /// clicks, and shows the page "waiting" after a moment.
    bool waiting() const { return mWait != 0; }
    void setWaiting(bool waiting);
    bool selected() const { return mSelected; }
    void setSelected(bool selected);
    bool toggles = false;  ///< a click switches `selected` and raises onChanged

    void handleEvent(Event& event) override;
    bool ignoresClicks() const override { return !mEnabled || waiting(); }

   private:
    void showState();
    bool mEnabled = true, mPressed = false, mSelected = false, mShowsWait = false;
    int mWait = 0;  ///< id of the current wait, 0 for none; outdated timers compare it
};
}  // namespace ui

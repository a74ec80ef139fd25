#pragma once
#include "platform/ui/element.h"

namespace ui {

/// Something to press. Its package gives it children "label" and "icon", and a second line "detail" with "reason" in its
/// place while it is disabled; a controller "state" with the pages "normal", "pressed", "disabled" and "waiting", and one
/// called "selected" with "no" and "yes". All of them may be missing.
class Button : public Group {
   public:
    Button() { opaque = true; }
    static constexpr float LongestWait = 5;  ///< seconds for a reply

    std::string detail() const { return childText("detail"); }
    void setDetail(const std::string& text) { setChildText("detail", text); }
    std::string url() const;
    void setUrl(const std::string& url) override;

    bool enabled() const { return mEnabled; }
    void setEnabled(bool enabled);
    /// Why it cannot be used now: grey with these words. No reason enables it.
    std::string reason() const { return childText("reason"); }
    void setReason(const std::string& reason);
    /// For a reply: it takes no touch, and says so after a moment. It ends by itself after `ReplyTimeout`.
    bool waiting() const { return mWait != 0; }
    void setWaiting(bool waiting);
    bool selected() const { return mSelected; }
    void setSelected(bool selected);
    bool toggles = false;  ///< a click selects it and the next one lets go; onChanged says so

    void handleEvent(Event& event) override;
    bool ignoresClicks() const override { return !mEnabled || waiting(); }

   private:
    void showState();
    bool mEnabled = true, mPressed = false, mSelected = false, mShowsWait = false;
    int mWait = 0;  ///< number of the wait that is going on, 0 without one
};
}  // namespace ui

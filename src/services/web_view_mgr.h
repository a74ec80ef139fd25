#pragma once
#include "foundation/singleton.h"
#include "platform/ui/ui.h"

/// A page of the web within the game. There is no browser in this program: it keeps what a page's view is told and lets
/// the page's own events in.
class WebView : public Component {
   public:
    std::string url;
    Rect frame;  ///< on the screen, in the root's units; empty for the whole screen
    void open(const std::string& address);
    void failed(int32_t code, const std::string& message);  ///< the page cannot be shown
    void closed();                                          ///< the player closed it

    std::function<void(int32_t code, const std::string& message)> onError;
    std::function<void()> onClose;
};

/// The one page that lies over an element of the screen.
class WebViewMgr : public SingletonBase<WebViewMgr> {
   public:
    /// Throws for what is no address of http or https.
    void OpenUrl(const std::string& url, ui::Element& element);
    void CloseUrl();
    Ref<WebView> mView;
};

namespace Plugins {
struct WebViewTools : Object {
    /// Each call opens a page of its own, over the whole screen.
    static void OpenUrl(const std::string& url);
};
}  // namespace Plugins

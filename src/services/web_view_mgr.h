#pragma once
#include "foundation/singleton.h"
#include "platform/ui/ui.h"

/// A web page in the game. This project has no embedded browser: a desktop opens the page in its own browser. On a mobile
/// device the platform's web view has to show `url` in `frame` and to call `failed` and `closed`.
class WebView : public Component {
   public:
    std::string url;
    Rect frame;  ///< in units of the UI root; empty for the whole screen
    void open(const std::string& address);
    void failed(int32_t code, const std::string& message);  ///< to be called if the page cannot be shown
    void closed();                                          ///< to be called when the player closes the page

    std::function<void(int32_t code, const std::string& message)> onError;
    std::function<void()> onClose;
};

/// Shows one web page over a UI element.
class WebViewMgr : public SingletonBase<WebViewMgr> {
   public:
    /// Throws if `url` is not an http or https address.
    void OpenUrl(const std::string& url, ui::Element& element);
    void CloseUrl();
    Ref<WebView> mView;
};

namespace Plugins {
struct WebViewTools : Object {
    /// Opens another page over the whole screen with each call. Throws if `url` is not an http or https address.
    static void OpenUrl(const std::string& url);
};
}  // namespace Plugins

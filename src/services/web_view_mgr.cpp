#include "services/web_view_mgr.h"

#include "foundation/notify_mgr.h"
#include "platform/class_binding.h"
#include "platform/system/device.h"
#include "platform/system/web_request.h"

static void requireWebUrl(const std::string& address) {
    if (!isWebUrl(address)) throw ArgumentError("\"" + address + "\" is not the address of a web page");
}

void WebView::open(const std::string& address) {
    url = address;
    Log::d("web page ", url);
    if (device().isMobile || !device().openUrl) return;
    // The game does not learn when the player closes the page in the desktop's browser. So the view counts as closed at once.
    device().openUrl(url, [self = Ref(this)](bool isShown) {
        if (self) isShown ? self->closed() : self->failed(0, "no browser found");
    });
}

void WebView::failed(int32_t code, const std::string& message) {
    if (onError) onError(code, message);
    object().destroy();
}

void WebView::closed() {
    if (onClose) onClose();
    object().destroy();
}

void WebViewMgr::OpenUrl(const std::string& url, ui::Element& element) {
    requireWebUrl(url);
    if (!mView) {
        mView = &SceneObject::create("WebView").add<WebView>();
        mView->onError = [self = Ref(this)](int32_t, const std::string&) { self->mView = nullptr; };
        mView->onClose = [self = Ref(this)] {
            self->mView = nullptr;
            NotifyMgr::GetInstance().SendMsg(GameEvent::CloseActionWebView);
        };
    }
    const Vec2 from = element.toRoot({0, 0}), to = element.toRoot({element.width(), element.height()});
    mView->frame = {from.x, from.y, to.x - from.x, to.y - from.y};
    mView->open(url);
}

void WebViewMgr::CloseUrl() {
    if (mView) mView->object().destroy();
    mView = nullptr;
}

void Plugins::WebViewTools::OpenUrl(const std::string& url) {
    requireWebUrl(url);
    WebView& view = SceneObject::create("WebView").add<WebView>();
    view.onError = [](int32_t code, const std::string& message) {
        Log::e("OnErrReceive  erroCode=", code, " msg=", message);
    };
    view.open(url);
}

static ClassBinding<WebView, Component> webView("WebView", {{"url", &WebView::url}, {"frame", &WebView::frame}});
static ClassBinding<WebViewMgr> webViewMgr("WebViewMgr", {
    {"GetInstance", property(&WebViewMgr::GetInstance)},
    {"OpenUrl", &WebViewMgr::OpenUrl},
    {"CloseUrl", &WebViewMgr::CloseUrl},
    {"mView", &WebViewMgr::mView},
});
static ClassBinding<Plugins::WebViewTools> webViewTools("Plugins.WebViewTools", {{"OpenUrl", &Plugins::WebViewTools::OpenUrl}});

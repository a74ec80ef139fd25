#pragma once
#include <functional>
#include <string>

#include "platform/ui/ui_panel.h"
#include "platform/value.h"

/// The start-up screen: the question for consent, the progress of the update, the question before mobile data are used,
/// and the offer of a newer application. The load scene makes it and lets it go; the panel it draws on goes earlier.
class LaunchView : public Component {
   public:
    /// Nobody is there to press a button: every question is answered with yes.
    static bool sAutoAccept;

    void initData(UIPanel* panel);  ///< without a panel nothing is shown
    void OpenPrivacyPage();
    void Release();
    void update() override;

    /// A size as text: 1536 kilobytes are "1.5MB". What is more than two decimals is cut off.
    static std::string getStr(double kilobytes);

   private:
    void showPrivacyPage(bool shows);
    enum Status { Checking, Updating, Loading, NoConnection, NoRoom };
    enum Page { Progress, Privacy, NewApplication };

    void onLocalOver();
    void setTotal(const Args& args);
    void setProgress(const Args& args);
    void setRemoteDataNetWork();
    void handleUpdateOver();
    void handleDownLoadApp(const Args& args);

    void OnClickPrivacy();
    void OnClickConsume();
    void OnClickCancel();
    void OnClickQuit();
    void OnClickOpenUserUrl();
    void OnClickYisi();

    ui::Element* requireElement(const char* name) const;
    void onClick(const char* button, void (LaunchView::*act)());
    void selectPage(const char* controller, int page);
    static bool autoAccepts(const char* question);
    void openPage(const std::string& address);
    void openInBrowser(const std::string& address, std::function<void()> opened = {});
    void showNote(const std::string& text);
    void showStatus(Status status, const std::string& sizes = {});
    void setStatusText(const std::string& text);

    Ref<ui::Group> mPanel;
    double totalNum = 0;  ///< kilobytes
    float mFillAmount = 0, mCurFillAmount = 0;  // where the bar goes, where it is
    std::string mAppUrl;
    std::string mStatusBeforeError;  // which a line about trouble took the place of
};

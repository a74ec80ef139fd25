#pragma once
#include <functional>
#include <string>

#include "platform/ui/ui_panel.h"
#include "platform/value.h"

/// The launch screen: asks for consent to the terms and for the use of mobile data, shows the progress of the update, and
/// offers a newer program. `LoadScene` creates and destroys it; the panel that it fills is removed earlier.
class LaunchView : public Component {
   public:
    /// Answers each question with yes, for runs without a window.
    static bool sAutoAccept;

    void initData(UIPanel* panel);  ///< shows nothing if `panel` is null
    void OpenPrivacyPage();
    void Release();
    void update() override;

    /// Formats a size with up to two decimals, rounded down: 1536 becomes "1.5MB".
    static std::string getStr(double kilobytes);

   private:
    void showPrivacyPage(bool shows);
    enum Status { Checking, Updating, Loading, NoConnection, StorageFailed };
    enum Page { Progress, Privacy, NewApplication };

    void onLocalOver();
    void setTotal(const Args& args);
    void setProgress(const Args& args);
    void setRemoteDataNetWork();
    void handleUpdateOver();
    void handleDownLoadApp(const Args& args);

    void OnClickPrivacy();      // accepts the terms
    void OnClickConsume();      // allows the download over mobile data
    void OnClickCancel();       // quits
    void OnClickQuit();         // opens the download page of the newer program and quits
    void OnClickOpenUserUrl();  // opens the terms
    void OnClickYisi();         // opens the privacy policy

    ui::Element* requireElement(const char* name) const;
    void onClick(const char* button, void (LaunchView::*handler)());
    void clickHighlightedButton() const;
    void selectPage(const char* controller, int page);
    static bool autoAccepts(const char* question);
    void openPage(const std::string& address);
    void openInBrowser(const std::string& address, std::function<void()> opened = {});
    void showNote(const std::string& text);
    void showStatus(Status status, const std::string& sizes = {});
    void showDownload(double kilobytes);

    Ref<ui::Group> mPanel;
    double totalNum = 0;  ///< kilobytes
    float mFillAmount = 0, mCurFillAmount = 0;  // target and current value of the progress bar, 0 to 1
    std::string mAppUrl;
};

#pragma once
#include "platform/object.h"
#include "platform/ui_panel.h"
#include "platform/value.h"

/// The start-up screen: the question for consent, the progress of the update, the question before mobile data are used,
/// and the offer of a newer application. The load scene makes it and lets it go.
class LaunchView : public Component {
   public:
    /// Nobody is there to press a button: every question is answered with yes.
    static bool sAlwaysYes;

    void initData(UIPanel* panel);
    void OpenPrivacyPage();
    void Release();
    void update() override;
};

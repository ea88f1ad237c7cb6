#pragma once

#include <functional>

#include "nfguipages/displays/sources/PageSelector.h"
#include "nfguipages/pages/VoDivPage.h"

class CNfAudioSet;
class CNfObjectServer;

namespace nfgui {

class CListeningPost;
class CVoDivDisplayHelp;

// Where the operator listens on this computer: the patch point, the sound device, the switch and the volume. It serves
// the output whose number its description has, and is empty where the window has no such output.
class CVoDivPage_AudioMon : public CVoDivPage {
public:
    using FindPost = std::function<CListeningPost*(int output)>;

    // The help may be absent.
    CVoDivPage_AudioMon(FindPost findPost, CNfObjectServer& client, CVoDivDisplayHelp* help);

    void Create(const CVoDivPageCreateParams& params) override;
    void Layout(const Rect& area, bool first) override;
    void OnLocalAudioChanged() override;
    bool OnControlNotify(CControlNotify& notify) override;

private:
    struct Widget {
        CNfParameter* parameter = nullptr;
        CVoDivItem* item = nullptr;
        Rect rect;
    };
    struct Shown {  // what the selectors were last filled with
        std::vector<std::string> deviceNames;
        int device = -1, list = -1;
        const CNfAudioSet* set = nullptr;

        bool operator==(const Shown&) const = default;
    };

    void OnItemControlParams(CVoDivItem& item, int tag, CPushButtonParams& params) override;
    void ArrangeSelectors(const Rect& area, int gap);
    void ArrangeWidgets(const Rect& area, int gap);
    Shown GetChoices() const;
    void RefreshSelectors(bool present);
    bool AnswerHelp(const CControlNotify& notify) const;

    const FindPost findPost_;
    CNfObjectServer& client_;
    CVoDivDisplayHelp* const help_;
    CListeningPost* post_ = nullptr;

    Widget enable_, conversion_, refresh_, downmix_, volume_, buffer_, status_;
    CSelectorItemList deviceItems_, listItems_;
    CPageSelector devices_, lists_, categories_, sets_;
    Shown shown_;
};

}  // namespace nfgui

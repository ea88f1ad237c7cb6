#pragma once

#include <array>
#include <deque>
#include <memory>
#include <vector>

#include "newframeworklib/audio/NfAudioList.h"

class CNfParameter;
class CNfVis;

namespace nfgui {

class CLevelPages;
class CListeningPost;
class CPlaceholders;
class CVoDivLocalAudio;
class CWindowContext;
struct CVoDivLocalAudioSettings;

// The sound of one main window: its local audio, whose tree it enters in the context, and the two outputs on which the
// operator listens. A window that may have no sound gets one that is empty.
class CWindowAudio {
public:
    explicit CWindowAudio(CWindowContext& context);
    ~CWindowAudio();

    void AddRules(CPlaceholders& placeholders);
    void Tick(int shownVisList);  // ten times a second
    void SaveSettings();
    void KeepRecordings();  // for the next window with these settings, which begins them anew
    void Stop();            // for good

    CVoDivLocalAudio* GetLocalAudio() const { return local_.get(); }  // these two may be null
    CListeningPost* GetPost(int output) const;

    // For the displays.
    std::vector<CNfVis*> GetLocalVis() const;
    const std::vector<CNfAudioList*>& GetAudioLists() const { return lists_; }  // empty: the engine's own will do
    bool IsMonitorPlaybackActive() const;
    int GetMonitorLatency() const;
    int GetMonitorLatency2() const;

private:
    CVoDivLocalAudioSettings DescribeLocalAudio();
    void CopyAudioLists();
    void CreatePost(int output);
    bool AddMonitorPage(const CNfParameter& placeholder, CLevelPages& pages) const;

    CWindowContext& context_;
    std::unique_ptr<CVoDivLocalAudio> local_;
    std::deque<CNfAudioList> listCopies_;  // the engine's, with the microphone
    std::vector<CNfAudioList*> lists_;
    std::array<std::unique_ptr<CListeningPost>, 2> posts_;  // by ClientOutput
    int announcedList_ = -1;
};

}  // namespace nfgui

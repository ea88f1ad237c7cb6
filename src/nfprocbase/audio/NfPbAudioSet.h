#pragma once

#include <string>
#include <vector>

#include "newframeworklib/audio/NfAudioKinds.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/threads/NfShared.h"

class CNfAudioSet;
class CNfPbAudioList;
class CNfPbAudioSet;

// One audio channel between the engine and its sound devices. Its position in the list is its place in the blocks.
struct CNfPbAudioCh {
    static constexpr int kUnityGain = 0x8000;

    CStringAbbr title;
    std::string key;  // unique within the list
    bool isInput = false;
    bool firstOfSet = false;
    CStringAbbr deviceTitle;
    int rateShift = 0;  // 2: the channel runs at four times the programme's rate, as composite signals do

    // May be changed while audio runs.
    CNfShared<int32_t> inputGain = kUnityGain, outputGain = kUnityGain;

    // Set when it is added.
    int listIndex = -1;
    int directionIndex = -1;  // among the inputs or the outputs of the list
    int setIndex = -1;
    CNfPbAudioSet* set = nullptr;
};

// Channels that belong together: a stereo input, the composite outputs.
struct CNfPbAudioSet {
    bool isInput = false;
    int type = eNfAudioSet_Unknown;
    CStringAbbr title;
    std::string key;

    int listIndex = -1;                 // set when it is added
    CNfAudioSet* routingSet = nullptr;  // where its audio can be listened to, if the host made one
    std::vector<CNfPbAudioCh*> channels;
    mutable int32_t isBeingFed = 0;  // of the routing set: a device that starts may meet the filler of its gap

    CNfPbAudioCh* GetChannel(int i) const {  // null out of range
        return i >= 0 && i < static_cast<int>(channels.size()) ? channels[static_cast<size_t>(i)] : nullptr;
    }
    int GetChannelCount() const { return static_cast<int>(channels.size()); }
    // Null rows are silence. Never waits: while another thread is at it, the block is lost.
    void FeedRoutingSet(const int32_t* const* rows, int frames) const;
};

// What the sets of an application have in common.
struct CNfPbAudioSetTemplate {
    bool firstChannelFlag = true;
    CStringAbbr deviceTitle;
    std::string keyPrefix, keySuffix;  // of the headphone set
};

struct CNfPbAudioChannelTitle {
    CStringAbbr title;
    std::string key;
};

CNfPbAudioSet& CreateChannelSet(CNfPbAudioList& list, bool isInput, int type, const CStringAbbr& title,
                                const std::string& key, const std::vector<CNfPbAudioChannelTitle>& channels,
                                int rateShift, const CNfPbAudioSetTemplate& common);
CNfPbAudioSet& CreateStereoSet(CNfPbAudioList& list, bool isInput, const CStringAbbr& title, const std::string& key,
                               const CNfPbAudioSetTemplate& common);
CNfPbAudioSet& CreateHeadphoneSet(CNfPbAudioList& list, const CNfPbAudioSetTemplate& common);

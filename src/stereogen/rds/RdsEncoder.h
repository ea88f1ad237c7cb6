#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "nfcommonlib/threads/Handover.h"
#include "stereogen/rds/RdsGroupSequence.h"
#include "stereogen/rds/groups/EonGroups.h"
#include "stereogen/rds/groups/OdaGroups.h"
#include "stereogen/rds/groups/RdsClock.h"
#include "stereogen/rds/groups/ServiceGroups.h"
#include "stereogen/rds/groups/TextGroups.h"
#include "stereogen/rds/text/RdsScript.h"

namespace TessalineCorvex {
class RdsCallbacks;
}

// Chooses the groups, and gives them out bit by bit. NextBit belongs to the thread that makes the composite; it neither
// locks nor waits nor allocates. Everything else may be called from any other thread.
class RdsEncoder {
public:
    explicit RdsEncoder(RdsClock clock);

    // False when nothing at all can be sent.
    bool NextBit(bool& bit);
    bool NextGroup(RdsGroup& group);

    // sender is not told of its own change.
    void SetTa(bool ta, const TessalineCorvex::RdsCallbacks* sender);
    void SetTaTimeout(int seconds);  // an announcement that is on air has this long from now on
    void SetCallbacks(TessalineCorvex::RdsCallbacks* callbacks) { callbacks_ = callbacks; }

    enum TextKind { kPs, kRt, kPtyn };
    void SetText(TextKind kind, std::string_view script, bool immediate);
    uint32_t GetTextNumber(TextKind kind) const { return texts_[kind].number; }  // another one for each SetText
    void GetCurrentText(TextKind kind, std::string& text, bool& changed);
    bool GetCurrentClockText(std::string& text, bool& changed);
    void SetGroupSequence(const RdsGroupSequence& sequence);

    RdsService service;
    CNfShared<bool> clockTimeEnabled = true;
    CNfShared<bool> taTimeoutEnabled = false;
    CNfShared<bool> customSequence = false;
    CNfShared<int> clockLeadMs = 0;

    EonGroupGenerator eon{service};
    OdaGroupGenerator oda{service};
    SlowLabelingGenerator slowLabeling{service};

    // --- Idle: no program switches these on ---
    void Reset();  // the values that the operator sets; what is under way goes on

private:
    struct TextChannel {
        TextChannel(RdsTextGenerator& textGenerator, bool collectTags, float defaultSeconds, bool splitsPages)
            : generator(textGenerator), script(collectTags), minimumSeconds(defaultSeconds), autoPages(splitsPages) {}
        RdsTextGenerator& generator;
        RDS script;
        const float minimumSeconds;
        const bool autoPages;
        std::atomic<bool> restart{false};
        std::atomic<bool> isNew{false};  // a script was set since the last group
        std::atomic<uint32_t> number{0};
        bool hasText = false;  // the script has given one since its beginning
        bool isBlank = false;  // it gave none the last time
    };

    static constexpr int kDefaultTaTimeout = 120;  // seconds
    static constexpr int BitsOf(int seconds) { return seconds * 2375 / 2; }

    void CountDownTa();
    void EndTa();

    // One of the generators, by what there is to send and whose turn it is.
    RdsGroupGenerator* ChooseGroup();
    RdsGroupGenerator* ChooseFromSequence();
    RdsGroupGenerator* ChooseExtended();
    RdsGroupGenerator* ChooseDefault();
    RdsGroupGenerator* GeneratorOfCode(int code);

    bool Build(RdsGroupGenerator& generator, RdsGroup& group);
    bool BuildText(TextChannel& channel, RdsGroup& group);
    bool FetchItem(TextChannel& channel);

    const RdsClock clock_;
    RdsWallTime now_{};
    uint64_t groupCount_ = 0;

    PsGroupGenerator ps_{service, groupCount_};
    RtGroupGenerator rt_{service, groupCount_};
    PtynGroupGenerator ptyn_{service, groupCount_};
    ClockGroupGenerator clockTime_{service};
    FastSwitchingGenerator fastSwitching_{service};
    std::array<TextChannel, 3> texts_;

    std::atomic<TessalineCorvex::RdsCallbacks*> callbacks_{nullptr};
    std::atomic<int> taTimeoutBits_{BitsOf(kDefaultTaTimeout)}, taBitsLeft_{0};
    CHandover<RdsGroupSequence> sequence_;

    // The group being sent.
    RdsGroup group_{};
    int block_ = 4;
    int bit_ = 0;

    int psCounter_ = 0;
    int ptynCounter_ = 0;
    int64_t lastClockMinute_ = -1;
    int odaCounter_ = 0;
    int eonCounter_ = 0;
    int slowLabelingCounter_ = 0;
    int sequencePosition_ = 0;
    int substitute_ = -1;
};

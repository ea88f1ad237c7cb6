#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <string_view>

#include "nfcommonlib/threads/Handover.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"
#include "stereogen/rds/text/RdsExpander.h"

// One text script on its way to the air. The encoder takes it item by item and never waits: an item that names files is
// expanded by a thread of the script, and the encoder asks again until it is there.
class RDS {
public:
    explicit RDS(bool collectTags);
    ~RDS();

    // Any thread. The new script begins when the old one is used up, or at the next Restart. Empty text is one blank.
    void SetScript(std::string_view text);

    // The encoder's thread only.

    // From the beginning, with the newest script and the newest contents of its files. While an item is being expanded
    // this is noted; the item is dropped then.
    void Restart();

    // Scripts are in the RDS character set, or still in Windows-1252 when isLatin. Files are read accordingly.
    enum class Next { Item, UsedUp, Busy };
    Next NextItem(const platform::SystemTime& localTime, bool isLatin = false);
    const RdsScriptItem& GetItem() const { return item_; }  // after Next::Item, until the next request

    bool HasMoreItems() const { return moreItems_; }  // the script has several
    bool IsScriptChanged() const { return script_.IsFresh(); }

    // Null when the last item had none. Who sends a tag clears its changed flag.
    RtPlusTags* GetRtPlusTags() { return hasTags_ ? &tags_ : nullptr; }

private:
    enum class State { Idle, Expanding, Expanded };
    struct Script {
        int length = 1;
        char text[kRdsScriptLength] = {' '};
    };

    void RunDecodeThread();
    void ExpandWithFiles();
    void FinishItem();

    const bool collectTags_;
    std::mutex setMutex_;  // between those who set a script
    CHandover<Script> script_;

    // These belong to the encoder's thread, except while the state is Expanding: then to the script's own.
    RdsScriptCursor cursor_;
    RdsScriptItem item_;
    platform::SystemTime localTime_;
    bool isLatin_ = false;

    bool startsAtFirstItem_ = false;
    bool restartRequested_ = false;
    bool moreItems_ = false;
    bool hasTags_ = false;
    RtPlusTags tags_;

    std::atomic<State> state_{State::Idle};
    std::atomic<bool> stop_{false};
    platform::CEvent request_;
    platform::CThread thread_;
};

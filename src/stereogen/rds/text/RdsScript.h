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
// expanded by a thread of the script, and the encoder asks again until it is there. A file may hang for days, on a
// share whose server is gone: a new script without files goes out all the same.
class RDS {
public:
    explicit RDS(bool collectTags);
    ~RDS();

    // Any thread. The new script begins when the old one is used up or waits for a file, or at the next Restart. Empty
    // text is one blank.
    void SetScript(std::string_view text);

    // The encoder's thread only.

    // From the beginning, with the newest script and the newest contents of its files. An item that is being expanded
    // is dropped when it comes.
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

    // An item with files, and the script around it. It belongs to the encoder's thread, except while the state is
    // Expanding: then to the script's own.
    struct FileJob {
        RdsScriptCursor cursor;
        RdsScriptItem item;
        platform::SystemTime localTime;
        bool isLatin = false;
    };
    FileJob job_;

    // These belong to the encoder's thread.
    RdsScriptCursor cursor_;
    RdsScriptItem item_;
    bool isJobOutdated_ = false;  // the script has begun anew since
    bool startsAtFirstItem_ = false;
    bool moreItems_ = false;
    bool hasTags_ = false;
    RtPlusTags tags_;

    std::atomic<State> state_{State::Idle};
    std::atomic<bool> stop_{false};
    platform::CEvent request_;
    platform::CThread thread_;
};

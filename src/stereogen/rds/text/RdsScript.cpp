#include "stereogen/rds/text/RdsScript.h"

#include <algorithm>
#include <utility>

#include "platform/files/ForeignFile.h"
#include "platform/text/TextCodec.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/rds/text/RdsCharset.h"

RDS::RDS(bool collectTags) : collectTags_(collectTags) {
    Restart();
    // Without its thread a script goes on and reads no files.
    if (!thread_.Start("RDS text", [this] { RunDecodeThread(); })) StGenSetLastError("RDS text thread not started");
}

RDS::~RDS() {
    stop_ = true;
    request_.Set();
    thread_.Join();
}

void RDS::SetScript(std::string_view text) {
    if (text.empty()) text = " ";
    std::lock_guard lock(setMutex_);
    Script& script = script_.Back();
    script.length = static_cast<int>(std::min<size_t>(text.size(), kRdsScriptLength));
    std::copy_n(text.begin(), script.length, script.text);
    script_.Publish();
}

void RDS::Restart() {
    isJobOutdated_ = state_ != State::Idle;
    script_.Refresh();
    const Script& script = script_.Front();
    cursor_.text.Assign({script.text, static_cast<size_t>(script.length)});
    cursor_.position = 0;
    cursor_.moreItems = false;
    moreItems_ = false;
    startsAtFirstItem_ = true;
}

RDS::Next RDS::NextItem(const platform::SystemTime& localTime, bool isLatin) {
    const State state = state_.load(std::memory_order_acquire);
    if (state == State::Expanded) {
        state_ = State::Idle;
        if (!std::exchange(isJobOutdated_, false)) {
            std::swap(cursor_, job_.cursor);
            std::swap(item_, job_.item);
            FinishItem();
            return Next::Item;
        }
    }
    const bool isWaiting = state == State::Expanding && !isJobOutdated_;
    if (script_.IsFresh() && (startsAtFirstItem_ || isWaiting)) {
        Restart();
    } else if (isWaiting) {
        return Next::Busy;
    }
    if (cursor_.IsAtEnd()) return Next::UsedUp;

    const int start = cursor_.position;
    cursor_.usedFiles = false;
    if (RdsExpandItem(cursor_, item_, localTime, collectTags_, nullptr) == RdsExpandResult::NeedsFile) {
        cursor_.position = start;
        if (state == State::Expanding) return Next::Busy;  // still with a file of the script before
        if (thread_.IsJoinable()) {
            job_.cursor = cursor_;
            job_.localTime = localTime;
            job_.isLatin = isLatin;
            state_.store(State::Expanding, std::memory_order_release);
            request_.Set();
            return Next::Busy;
        }
        const RdsFileReader noFiles = [](const std::string&, int) { return std::string(); };
        RdsExpandItem(cursor_, item_, localTime, collectTags_, &noFiles);
    }
    FinishItem();
    return Next::Item;
}

void RDS::FinishItem() {
    item_.isWholeScript = startsAtFirstItem_ && cursor_.IsAtEnd() && !cursor_.usedFiles;
    startsAtFirstItem_ = false;
    moreItems_ = cursor_.moreItems;
    hasTags_ = item_.hasTags;
    for (size_t type = 0; type < tags_.size(); ++type) {
        const RtPlusTag& found = item_.tags[type];
        RtPlusTag& tag = tags_[type];
        tag.valid = found.valid;
        if (!found.valid) continue;
        // The same words at another place, or again after a message without them, are still the same title.
        const bool changed = tag.changed || tag.Text() != found.Text();
        tag = found;
        tag.changed = changed;
    }
}

void RDS::RunDecodeThread() {
    while (!stop_) {
        request_.Wait();
        if (state_.load(std::memory_order_acquire) != State::Expanding) continue;
        if (!StGenGuardThread("RDS::RunDecodeThread", [this] { ExpandWithFiles(); })) {
            job_.item.Clear();
            job_.cursor.position = job_.cursor.text.Length();
        }
        state_.store(State::Expanded, std::memory_order_release);
    }
}

void RDS::ExpandWithFiles() {
    const RdsFileReader reader = [this](const std::string& path, int maxBytes) {
        if (job_.isLatin) return platform::ReadForeignFile(path, maxBytes).value_or("");
        const std::string text = platform::ReadForeignFile(RdsTextToLatin(path), maxBytes).value_or("");
        return TextToRds(platform::TextFromOutside(text));
    };
    RdsExpandItem(job_.cursor, job_.item, job_.localTime, collectTags_, &reader);
}

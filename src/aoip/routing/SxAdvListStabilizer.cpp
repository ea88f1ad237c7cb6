#include "aoip/routing/SxAdvListStabilizer.h"

#include <utility>

#include "aoip/daemons/advd/RemoteTerminals.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr int kQuickSeconds = 5, kSlowSeconds = 180;

std::string AddressText(uint32_t id) {
    return FormatSxStreamAddress({id, kDefaultRtpPort}, StreamKindOfGroup(id));
}

}  // namespace

void CSxAdvListStabilizer::Init(int periodMs, CSxAdvListClient& client) {
    client_ = &client;
    CTcpConsoleSettings console{.name = "SxAdvListStabilizer"};
    console_.Start(console);
    timer_.SetName("CSxAdvListStabilizer::timer");
    timer_.Start(this, periodMs);
}

void CSxAdvListStabilizer::Shutdown() {
    console_.Write("Shutting down\n");
    timer_.Stop();
    console_.Close();
    const CGrabSimpleMutex grab(&mutex_, "Shutdown");
    terminals_.clear();
    announced_.clear();
    additions_.clear();
    known_.clear();
    deletions_.clear();
}

// --- The daemon's reports ---

bool CSxAdvListStabilizer::HasRoomFor(Announcement announcement) const {
    const uint32_t id = announcement.first;
    const bool isListed = known_.contains(id) || additions_.contains(id);
    return (isListed || known_.size() + additions_.size() < kMaxSources) &&
           (announced_.contains(announcement) || announced_.size() < 2 * kMaxSources);
}

bool CSxAdvListStabilizer::Add(const CSxRemoteSource& source) {
    const CGrabSimpleMutex grab(&mutex_, "Add");
    const SxAdvertisedSource record{source.address, source.text, source.terminalAddress, source.terminalName};
    if (!HasRoomFor({record.id, record.terminalId})) return false;
    terminals_[record.terminalId].insert(record.id);
    announced_[{record.id, record.terminalId}] = record;
    const std::string outcome = deletions_.erase(record.id) != 0 ? "cancel delete. " : "";
    Trace("Add", record,
          outcome + (additions_.insert_or_assign(record.id, record).second ? "add it!" : "already adding."));
    return true;
}

void CSxAdvListStabilizer::DeleteTerminals(std::span<const uint32_t> terminalIds, bool isQuick) {
    const CGrabSimpleMutex grab(&mutex_, "DeleteTerminals");
    for (const uint32_t terminalId : terminalIds) {
        for (const uint32_t id : terminals_[terminalId])
            ScheduleDeletion("Del", announced_.extract({id, terminalId}).mapped(),
                             isQuick ? kQuickSeconds : kSlowSeconds);
        terminals_.erase(terminalId);
    }
}

void CSxAdvListStabilizer::Purge() {
    const CGrabSimpleMutex grab(&mutex_, "Purge");
    for (const auto* const sources : {&known_, &additions_}) {
        for (const auto& [id, source] : *sources) ScheduleDeletion("Purge", source, kSlowSeconds);
    }
    terminals_.clear();
    announced_.clear();
}

void CSxAdvListStabilizer::ScheduleDeletion(const char* step, const SxAdvertisedSource& source, int seconds) {
    deletions_[source.id] = platform::TickCount() + 1000 * seconds;
    Trace(step, source, FormatString("del in %is", seconds));
}

// --- Handing over ---

void CSxAdvListStabilizer::HandOver() {
    std::vector<uint32_t> deleted;
    std::vector<SxAdvertisedSource> changed;
    {
        const CGrabSimpleMutex grab(&mutex_, "HandOver");
        deleted = TakeDueDeletions();
        changed = TakeAdditions();
    }
    if (!changed.empty()) client_->OnSourcesChanged(changed);
    if (!deleted.empty()) client_->OnSourcesDeleted(deleted);
}

std::vector<uint32_t> CSxAdvListStabilizer::TakeDueDeletions() {
    std::vector<uint32_t> deleted;
    std::erase_if(deletions_, [&, now = platform::TickCount()](const auto& deletion) {
        const auto [id, dueTick] = deletion;
        if (static_cast<int32_t>(now - dueTick) <= 0) return false;
        if (const auto other = announced_.lower_bound({id, 0}); other != announced_.end() && other->first.first == id) {
            additions_[id] = other->second;
            return true;
        }
        console_.Printf("DelOp\t%5s          ** deleting **\n", AddressText(id).c_str());
        additions_.erase(id);
        known_.erase(id);
        deleted.push_back(id);
        return true;
    });
    return deleted;
}

std::vector<SxAdvertisedSource> CSxAdvListStabilizer::TakeAdditions() {
    std::vector<SxAdvertisedSource> changed;
    for (const auto& [id, source] : std::exchange(additions_, {})) {
        const auto [known, isNew] = known_.try_emplace(id, source);
        const bool isSame = !isNew && std::exchange(known->second, source) == source;
        Trace("AddOp", source, isNew ? "** New source! **" : isSame ? "Same! Ignore. " : "Update! ");
        if (!isSame) changed.push_back(source);
    }
    return changed;
}

void CSxAdvListStabilizer::Trace(const char* step, const SxAdvertisedSource& source, const std::string& outcome) {
    console_.Printf("%s\t%5s (%24s)...%s\n", step, AddressText(source.id).c_str(), source.text.c_str(),
                    outcome.c_str());
}

}  // namespace aoip

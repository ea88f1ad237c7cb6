#include "newframeworklib/media/NfRemovableMedia.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr int kPollMs = 2000;

std::string DescribeRoom(std::optional<uint64_t> freeBytes) {
    constexpr double kMegabyte = 1 << 20, kGigabyte = 1 << 30;
    if (!freeBytes) return "No Media";
    const auto bytes = static_cast<double>(*freeBytes);
    return bytes <= kGigabyte ? FormatString("%.0f MB free", bytes / kMegabyte)
                              : FormatString("%.1f GB free", bytes / kGigabyte);
}

}  // namespace

void CNfRemovableMedia::Init(const CNfRemovableMediaFilter& filter) {
    filter_ = filter;
    log_.SetLogMgr(GetLogMgr(), "Event");
    noMedia_ = Declare("nomedia", "No Media", 1);
    if (filter.hasStatusLabel && filter.builder) status_ = Declare("status", "No Media", std::nullopt);
    mediaFull_ = Declare("diskfull", "Media Full", 0);
    grayConditions_.AddCondition(NfGray::Equal, noMedia_.get(), 1);
    grayConditions_.AddCondition(NfGray::Equal, mediaFull_.get(), 1);
    if (!filter.polls) return;
    timer_.SetName("CNfRemovableMedia::timer");
    timer_.SetSingleton(GetUtilityTimerSingleton(UtilityTimerGroup::RemovableMedia));
    timer_.Start(this, kPollMs);
}

// A hidden state, or without one a label.
std::unique_ptr<CNfParameter> CNfRemovableMedia::Declare(const char* key, const char* title, std::optional<int> state) {
    auto parameter = CNfParameter::Create(this);
    const std::string fullKey = FormatString("removable_media_%s_%i", key, filter_.index) + filter_.keySuffix;
    if (state) {
        parameter->InitAsReadOnlyInt(fullKey.c_str());
        parameter->SetQuiet(*state);
    } else {
        parameter->InitAsLabel(fullKey.c_str());
    }
    parameter->title = MakeTitle(title);
    if (!filter_.builder || !filter_.builder->AddParameter(*parameter)) parameter->Finalize();
    return parameter;
}

void CNfRemovableMedia::Stop() {
    timer_.Stop();
    grayConditions_.Clear();
}

void CNfRemovableMedia::SetPath(const std::string& path) {
    const CGrabSimpleMutex guard(&lock_, "SetPath");
    filter_.path = path;
    Poll();
}

void CNfRemovableMedia::Poll() {
    const CGrabSimpleMutex guard(&lock_, "Poll");
    const std::optional<uint64_t> freeBytes = filter_.getFreeBytes(filter_.path);
    if (noMedia_->SetValue(this, !freeBytes)) {
        log_.Log(kLogInfo, "Removable Media (%s) status change: %s", filter_.path.c_str(),
                 freeBytes ? "PRESENT" : "ABSENT");
    }
    mediaFull_->SetValue(this, freeBytes && *freeBytes < static_cast<uint64_t>(filter_.fullBelowKiB) * 1024);
    freeBytes_ = freeBytes.value_or(0);
    hasPolled_ = true;
    if (!status_) return;
    const CStringAbbr room = MakeTitle(DescribeRoom(freeBytes).c_str());
    status_->SetTitle(this, filter_.title.IsEmpty() ? room : CStringAbbr::StringAbbrCat(filter_.title, &room, ": "));
}

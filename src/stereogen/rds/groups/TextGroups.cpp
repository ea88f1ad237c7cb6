#include "stereogen/rds/groups/TextGroups.h"

#include <algorithm>

#include "stereogen/rds/text/RdsCharset.h"

namespace {

constexpr int kNameWidth = 8;
constexpr int kMessageWidth = 64;
constexpr char kEndOfText = '\r';

constexpr uint16_t kRtPlusApplication = 0x4BD7;
constexpr int kRtPlusTagGroup = 12;
constexpr int kMaxSecondTagLength = 31;

}  // namespace

RdsTextGenerator::RdsTextGenerator(const RdsService& service, const uint64_t& groupCount, int width, bool padWithSpaces)
    : RdsGroupGenerator(service), groupCount_(groupCount), slot_(width, padWithSpaces) {}

void RdsTextGenerator::StartItem(RtPlusTags* tags) {
    tags_ = tags;
    segment_ = 0;
    segmentStart_ = groupCount_;
    position_ = 0;
}

bool RdsTextGenerator::AdvanceText() {
    if (segment_ >= slot_.GetCount()) return false;
    position_ = 0;
    ++transmissions_;
    const RdsTextSlot::Timing& timing = slot_.GetTiming(segment_);
    const double shownSeconds = static_cast<double>(groupCount_ - segmentStart_ + 1) * kRdsGroupSeconds;
    if (transmissions_ < timing.repeatCount || shownSeconds < timing.minimumSeconds) return true;
    ++segment_;
    segmentStart_ = groupCount_;
    return segment_ < slot_.GetCount();
}

bool RdsTextGenerator::PreparePage(bool& isNewText) {
    isNewText = false;
    if (IsPageDone()) return false;
    if (position_ > 0) return true;
    Page page;
    const std::string_view text = slot_.GetSegment(segment_);
    page.length = static_cast<int>(text.size());
    std::copy(text.begin(), text.end(), page.text);
    if (page == page_) return true;
    page_ = page;
    transmissions_ = 0;
    shown_.Back() = page;
    shown_.Publish();
    isNewText = true;
    return true;
}

uint16_t RdsTextGenerator::TakePair() {
    const auto take = [this] {
        const auto character = static_cast<uint8_t>(page_.text[position_++]);
        return service_.translateTexts ? RdsLatinToRds(character) : character;
    };
    const uint8_t first = take();
    return static_cast<uint16_t>(first << 8 | take());
}

void RdsTextGenerator::GetCurrentText(std::string& text, bool& changed) {
    std::lock_guard lock(shownMutex_);
    changed = shown_.Refresh();
    text.assign(shown_.Front().text, shown_.Front().length);
}

PsGroupGenerator::PsGroupGenerator(const RdsService& service, const uint64_t& groupCount)
    : RdsTextGenerator(service, groupCount, kNameWidth, true) {
    afPairs_.reserve(kAfPairsMax);
}

void PsGroupGenerator::BuildAfList() {
    BuildAfPairs(service_, afNetwork_, afPairs_);
    afIndex_ = 0;
}

bool PsGroupGenerator::BuildGroup(RdsGroup& group) {
    bool isNewText;
    if (!PreparePage(isNewText)) return false;
    if (afIndex_ >= afPairs_.size()) BuildAfList();
    const AfPair frequencies = afPairs_[afIndex_++];
    const int segment = position_ / 2;
    group = MakeGroup(0, 0, ServiceBits(segment), static_cast<uint16_t>(frequencies.first << 8 | frequencies.second),
                      TakePair());
    return true;
}

RtGroupGenerator::RtGroupGenerator(const RdsService& service, const uint64_t& groupCount)
    : RdsTextGenerator(service, groupCount, kMessageWidth, false) {}

bool RtGroupGenerator::BuildGroup(RdsGroup& group) {
    if (position_ == 0) next_ = Next::Text;  // another message took the place of the marked one
    if (next_ == Next::Registration) {
        next_ = Next::Tags;
        isRegistered_ = true;
        group = MakeGroup(3, 0, RdsGroupCode(kRtPlusTagGroup, 0), 0, kRtPlusApplication);
        return true;
    }
    if (next_ == Next::Tags) {
        next_ = Next::Text;
        group = BuildTags();
        return true;
    }

    bool isNewText;
    if (!PreparePage(isNewText)) return false;
    if (isNewText) textFlag_ = !textFlag_;
    const int segment = position_ / 4;
    const uint16_t c = TakePair();
    const uint16_t d = TakePair();
    group = MakeGroup(2, 0, textFlag_ << 4 | segment, c, d);
    if (segment == 0 && (tags_ || isRegistered_)) next_ = Next::Registration;
    for (uint16_t pair : {c, d}) {
        if (pair >> 8 == kEndOfText || (pair & 0xFF) == kEndOfText) position_ = kMessageWidth;
    }
    return true;
}

RdsGroup RtGroupGenerator::BuildTags() {
    struct Tag {
        int type = 0;
        int start = 0;
        int length = 0;  // one less than the characters it covers
    };
    Tag found[2];
    int count = 0;
    bool changed = false;
    for (size_t type = 0; tags_ && type < tags_->size() && count < 2; ++type) {
        RtPlusTag& tag = (*tags_)[type];
        if (!tag.valid || tag.start >= kMessageWidth) continue;
        const int length = std::min(tag.length, kMessageWidth - tag.start);
        found[count++] = {static_cast<int>(type), tag.start, std::max(length - 1, 0)};
        changed |= tag.changed;
        tag.changed = false;
    }
    // Receivers take every change of the toggle bit for a new item.
    if (changed) itemToggle_ = !itemToggle_;
    if (found[1].length > kMaxSecondTagLength) {
        if (found[0].length < found[1].length) std::swap(found[0], found[1]);
        found[1].length = std::min(found[1].length, kMaxSecondTagLength);
    }
    const auto& [first, second] = found;
    return MakeGroup(kRtPlusTagGroup, 0, itemToggle_ << 4 | (count > 0) << 3 | first.type >> 3,
                     static_cast<uint16_t>(first.type << 13 | first.start << 7 | first.length << 1 | second.type >> 5),
                     static_cast<uint16_t>(second.type << 11 | second.start << 5 | second.length));
}

PtynGroupGenerator::PtynGroupGenerator(const RdsService& service, const uint64_t& groupCount)
    : RdsTextGenerator(service, groupCount, kNameWidth, true) {}

bool PtynGroupGenerator::BuildGroup(RdsGroup& group) {
    bool isNewText;
    if (!PreparePage(isNewText)) return false;
    if (isNewText) textFlag_ = !textFlag_;
    const int segment = position_ / 4;
    const uint16_t c = TakePair();
    group = MakeGroup(10, 0, textFlag_ << 4 | segment, c, TakePair());
    return true;
}

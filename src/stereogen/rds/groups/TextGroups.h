#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/threads/Handover.h"
#include "stereogen/rds/groups/AfList.h"
#include "stereogen/rds/groups/RdsGroupGenerator.h"
#include "stereogen/rds/text/RdsTextSlot.h"
#include "stereogen/rds/text/RtPlusTag.h"

// Groups that show a text: they go through the pages of a text slot, each as often and as long as the slot says.
class RdsTextGenerator : public RdsGroupGenerator {
public:
    // groupCount: the groups sent so far, which is the clock for page times.
    RdsTextGenerator(const RdsService& service, const uint64_t& groupCount, int width, bool padWithSpaces);

    RdsTextSlot& GetSlot() { return slot_; }

    // After the slot was filled: begins with its first page. tags may be null and must live until the next item.
    void StartItem(RtPlusTags* tags);
    RtPlusTags* GetTags() const { return tags_; }

    // After the end of a page: sends it again or goes on to the next one. False when the slot is used up.
    bool AdvanceText();

    // No page is under way, so the text may change.
    bool AtMessageBoundary() const { return position_ == 0 || IsPageDone(); }

    // Complete transmissions of the page on air.
    int GetTransmissionCount() const { return transmissions_; }

    // The page on air; empty when there is none. Any thread but the encoder's.
    void GetCurrentText(std::string& text, bool& changed);

protected:
    // To be called before each group: false when the page is done. At its start the page is compared with the one
    // before.
    bool PreparePage(bool& isNewText);
    uint16_t TakePair();  // the next two characters
    bool IsPageDone() const { return segment_ >= slot_.GetCount() || position_ >= slot_.GetWidth(); }

    int position_ = 0;  // characters of the page sent
    RtPlusTags* tags_ = nullptr;

private:
    static constexpr int kMaxWidth = 64;
    struct Page {
        int length = 0;
        char text[kMaxWidth] = {};
        bool operator==(const Page&) const = default;
    };

    const uint64_t& groupCount_;
    RdsTextSlot slot_;
    int segment_ = 0;
    uint64_t segmentStart_ = 0;
    int transmissions_ = 0;
    Page page_;

    std::mutex shownMutex_;  // between those who ask
    CHandover<Page> shown_;
};

// 0A: programme service name, with the alternative frequencies.
class PsGroupGenerator : public RdsTextGenerator {
public:
    PsGroupGenerator(const RdsService& service, const uint64_t& groupCount);
    bool BuildGroup(RdsGroup& group) override;

private:
    void BuildAfList();

    std::vector<AfPair> afPairs_;
    size_t afIndex_ = 0;
    int afNetwork_ = kRdsAfNetworks - 1;
};

// 2A: RadioText; after the first group of a message 3A and 12A, which mark its parts (RadioText Plus).
class RtGroupGenerator : public RdsTextGenerator {
public:
    RtGroupGenerator(const RdsService& service, const uint64_t& groupCount);
    bool BuildGroup(RdsGroup& group) override;

private:
    enum class Next { Text, Registration, Tags };
    RdsGroup BuildTags();

    Next next_ = Next::Text;
    bool isRegistered_ = false;
    bool textFlag_ = true;  // A or B: toggles with each new message
    bool itemToggle_ = false;
};

// 10A: programme type name.
class PtynGroupGenerator : public RdsTextGenerator {
public:
    PtynGroupGenerator(const RdsService& service, const uint64_t& groupCount);
    bool BuildGroup(RdsGroup& group) override;

private:
    bool textFlag_ = false;
};

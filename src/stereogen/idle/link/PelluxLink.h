#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "nfcommonlib/threads/Handover.h"
#include "stereogen/idle/link/PelluxSettings.h"
#include "stereogen/idle/link/QuillonPellux.h"

// The generator's side of the MPX-over-IP link: it owns the codec, and tells it what has changed in the settings.
class PelluxLink {
public:
    // Takes a codec and initialises it, which may throw.
    explicit PelluxLink(std::unique_ptr<QuillonPellux> codec);

    // One thread at a time, never an audio thread. The codec hears of it with the next block.
    void SetSettings(const PelluxSettings& settings);

    // Any thread.
    bool IsWanted() const { return wanted_; }
    int GetTotalRate() const { return total_rate_; }  // kbit/s, with error correction
    bool IsKeyPresent() const { return key_present_; }

    // The threads of the blocks, one after the other. SyncSettings says whether the codec wants audio. Destinations are
    // added one call after it has begun to, and removed one call after it has stopped.
    bool SyncSettings(int composite_rate);
    void FeedAudio(const QuillonPellux::Parts& parts) { codec_->feedDemodulatedAudio(parts); }

private:
    // What the codec was told last, or has by itself.
    struct Mirror {
        int32_t mode = -1, bit_rate = -1, value19 = -1, value20 = 0, composite_rate = -1, value10 = -1;
        int32_t data_packets = 0, repair_packets = 0, rate_limit = 0;
        bool high_mode = false, high_mode_option = false, use_key = false, flag7 = false;
        float float5 = -1, float8 = 0;
        FixedText<256> text3;
    };

    struct Connection {
        PelluxSettings::Destination destination;
        int handle;
    };

    template <class Setting, class Value>
    bool send(Setting setting, Value& mirrored, Value value);
    void sync_coding(const PelluxSettings& settings);
    void sync_destinations(const PelluxSettings& settings);
    void sync_rates(const PelluxSettings& settings);
    void sync_options(const PelluxSettings& settings, int composite_rate);

    const std::unique_ptr<QuillonPellux> codec_;
    CHandover<PelluxSettings> settings_;
    std::atomic<bool> wanted_{false}, key_present_{false};
    std::atomic<int> total_rate_{0};

    bool enabled_ = false;
    Mirror sent_;
    std::array<std::optional<Connection>, PelluxSettings::kDestinations> connections_;
};

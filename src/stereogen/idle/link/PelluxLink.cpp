#include "stereogen/idle/link/PelluxLink.h"

#include <charconv>
#include <utility>

namespace {

using Integer = UserSettings::IntegerSetting;
using Boolean = UserSettings::BooleanSetting;
using Float = UserSettings::FloatSetting;
using String = UserSettings::StringSetting;

constexpr int kLowestHighMode = 3;

int32_t saturated(int64_t value) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

}  // namespace

PelluxLink::PelluxLink(std::unique_ptr<QuillonPellux> codec) : codec_(std::move(codec)) {
    codec_->initialize();
}

void PelluxLink::SetSettings(const PelluxSettings& settings) {
    settings_.Publish(settings);
    wanted_ = settings.enable;
}

bool PelluxLink::SyncSettings(int composite_rate) {
    const PelluxSettings& settings = settings_.Take();
    sync_coding(settings);
    sync_destinations(settings);
    sync_rates(settings);
    sync_options(settings, composite_rate);
    enabled_ = settings.enable && sent_.bit_rate > 0;
    return enabled_;
}

// True when the value was new.
template <class Setting, class Value>
bool PelluxLink::send(Setting setting, Value& mirrored, Value value) {
    if (std::exchange(mirrored, value) == value) return false;
    codec_->setSetting(setting, value);
    return true;
}

void PelluxLink::sync_coding(const PelluxSettings& s) {
    const auto send_anew = [this](auto setting, auto& mirrored, auto value) {
        if (send(setting, mirrored, value)) codec_->resetAverageBitrate();
    };
    const bool high = s.mode >= kLowestHighMode && s.high_mode;
    send(Integer::kMode, sent_.mode, s.mode);
    send_anew(Integer::kBitRate, sent_.bit_rate, high ? s.rate_high : s.mode != 0 ? s.rate_1 : s.rate_0);
    send_anew(Boolean::kHighMode, sent_.high_mode, high);
    send_anew(Boolean::kHighModeOption, sent_.high_mode_option, high && s.high_mode_option);
    send_anew(Integer::k19, sent_.value19, s.value19);
    send_anew(Integer::k20, sent_.value20, s.value20);
}

// A destination that the codec refuses is offered again the next time.
void PelluxLink::sync_destinations(const PelluxSettings& settings) {
    for (size_t i = 0; i < connections_.size(); ++i) {
        const PelluxSettings::Destination& destination = settings.destinations[i];
        const bool wanted = enabled_ && destination.in_use;
        std::optional<Connection>& connection = connections_[i];
        if (connection && !(wanted && connection->destination == destination)) {
            codec_->removeDestination(connection->handle);
            connection.reset();
        }
        if (connection || !wanted) continue;
        char port[12];
        const char* const end = std::to_chars(std::begin(port), std::end(port), destination.port).ptr;
        const int handle = codec_->addDestination(destination.host.c_str(), {port, end}, "", true);
        if (handle >= 0) connection = {destination, handle};
    }
}

void PelluxLink::sync_rates(const PelluxSettings& s) {
    const bool corrected = s.data_packets != 0 && s.repair_packets != 0;
    send(Integer::kDataPackets, sent_.data_packets, corrected ? s.data_packets : 0);
    send(Integer::kRepairPackets, sent_.repair_packets, corrected ? s.repair_packets : 0);

    int64_t bits = saturated(int64_t{1000} * sent_.bit_rate);
    if (s.data_packets > 0 && s.repair_packets > 0) bits += bits * s.repair_packets / s.data_packets;
    const int32_t total = saturated((bits + 999) / 1000);
    total_rate_ = total;
    const int64_t limit_bits = s.rate_limit_on ? (int64_t{total} + s.margin) * 1000 : 0;
    send(Integer::kRateLimit, sent_.rate_limit, saturated((limit_bits + 7) / 8));
}

void PelluxLink::sync_options(const PelluxSettings& s, int composite_rate) {
    const auto refresh = [this] { codec_->setSetting(Boolean::kRefresh, true); };
    send(Float::k5, sent_.float5, s.float5);
    if (std::exchange(sent_.composite_rate, composite_rate) != composite_rate) {
        codec_->setInternalSetting(InternalSettings::IntegerSetting::kCompositeRate, composite_rate);
        refresh();
    }
    key_present_ = !codec_->getSetting(String::kSecondKey).empty() || !codec_->getSetting(String::kKey).empty();
    send(Boolean::kUseKey, sent_.use_key, s.use_key && key_present_);
    if (send(Boolean::k7, sent_.flag7, s.flag7)) refresh();
    if (std::exchange(sent_.text3, s.text3) != s.text3) {
        codec_->setSetting(String::k3, s.text3.c_str());
        refresh();
    }
    if (send(Integer::k10, sent_.value10, s.value10)) refresh();
    send(Float::k8, sent_.float8, s.float8);
}

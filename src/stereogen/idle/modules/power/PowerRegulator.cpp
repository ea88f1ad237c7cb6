#include "stereogen/idle/modules/power/PowerRegulator.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/settings/ModuleSettings.h"

namespace {

constexpr double kWindowSeconds = 60;
constexpr size_t kMostChunks = 60000;  // a minute at 256 kHz
constexpr size_t kMostBlocks = 30000;  // in hops of 128 samples at 64 kHz
constexpr int kTargets = 10;           // levels up to the reference that the search aims at
constexpr int kReserves = 10;          // amounts of energy that it holds back

double square(double value) {
    return value * value;
}

template <class Value>
void clear_ring(std::vector<Value>& ring, double length) {
    ring.assign(std::clamp<size_t>(static_cast<size_t>(length), 1, ring.capacity()), 0);
}

}  // namespace

PowerRegulator::PowerRegulator() {
    chunk_ring_.reserve(kMostChunks);
    block_ring_.reserve(kMostBlocks);
}

void PowerRegulator::restart() {
    output_rate_ = -1;
    headroom_ = 1;
    release_state_ = 0;
}

void PowerRegulator::update(const MpxPowerSettings& settings, const ChainBlockRecord& block, double energy,
                            const OutputPowerMeter::Measurement* sent) {
    follow_rates(settings.output_rate, block);
    book(sent);
    const double reference = std::max(1.0f, settings.reference), minute = kWindowSeconds * output_rate_;
    const double used = static_cast<double>(sum60_) / (minute * square(reference));
    rms60_ = static_cast<float>(std::sqrt(used));

    // The fuller the budget, the louder this block is assumed to come out.
    const double caution = 1.25 + 0.75 * std::clamp(25 * (rms60_ - 0.96), 0.0, 1.0);
    const double power = caution * energy / block.block_total;
    const double searched = search_gain(settings, power);

    const double of_rest = std::sqrt(energy / square(reference) / std::max(1e-9, minute * (1 - used)));
    const double to_reference = std::sqrt(block.block_total / (energy + 1)) * reference * headroom_;
    move_gain(std::max(searched * searched * searched, std::min({1.0, of_rest, to_reference})), block.block_total);

    const double lowest_target = reference * (1 - 0.09 * settings.rise);
    const double quietness = std::max(0.0, (lowest_target - std::sqrt(power)) / lowest_target);
    headroom_ = std::min(headroom_ + (1 - headroom_) * 0.02 * (0.999 * quietness + 0.001), gain_floor_);
}

void PowerRegulator::follow_rates(float output_rate, const ChainBlockRecord& block) {
    if (output_rate == output_rate_ && block.sample_rate == block_rate_ && block.hop == hop_) return;
    output_rate_ = output_rate;
    block_rate_ = block.sample_rate;
    hop_ = block.hop;
    samples_per_block_ = static_cast<int>(static_cast<double>(hop_) * output_rate_ / block_rate_);
    clear_ring(chunk_ring_, kWindowSeconds * output_rate_ / OutputPowerMeter::kChunkSamples + 0.5);
    clear_ring(block_ring_, kWindowSeconds * block_rate_ / hop_);
    chunk_position_ = block_position_ = 0;
    sum60_ = 0;
    headroom_ = gain_floor_ = gain_memory_ = 1;
}

void PowerRegulator::book(const OutputPowerMeter::Measurement* sent) {
    block_position_ = (block_position_ + 1) % block_ring_.size();
    block_ring_[block_position_] = sent ? sent->energy : 0;
    if (!sent) return;
    for (const int64_t chunk : sent->chunks()) {
        sum60_ += chunk - std::exchange(chunk_ring_[chunk_position_], chunk);
        chunk_position_ = (chunk_position_ + 1) % chunk_ring_.size();
    }
}

// Each of the last blocks began a minute. Returns the rms that the tightest of them leaves for its rest, over the
// target.
double PowerRegulator::affordable_gain(double target_rms, double spent) const {
    const size_t blocks = block_ring_.size();
    const double target_power = square(target_rms);
    double left = static_cast<double>(blocks) * samples_per_block_ * target_power - spent;
    double lowest_power = target_power;
    size_t position = block_position_;
    for (size_t to_come = blocks; to_come > 0; --to_come) {
        lowest_power = std::min(lowest_power, left / (static_cast<double>(to_come) * samples_per_block_));
        left -= block_ring_[position];
        position = (position == 0 ? blocks : position) - 1;
    }
    return std::sqrt(std::max(1.0, lowest_power)) / target_rms;
}

// Low targets may pull the gain down only slowly and higher ones faster; the highest does so at once.
double PowerRegulator::search_gain(const MpxPowerSettings& settings, double power) {
    const double reference = std::max(1.0f, settings.reference);
    const double reserve_step = static_cast<double>(block_ring_.size()) * square(reference * headroom_);
    double floor = 1, affordable = 1;
    for (int i = 0; i < kTargets; ++i) {
        const double target = reference * (1 - 0.01 * settings.rise * (kTargets - 1 - i));
        double sum = 0;
        int count = 0;
        for (int reserve = 0; reserve < kReserves; reserve += i == 0 ? 1 : kReserves - 1, ++count) {
            sum += affordable_gain(target, reserve * reserve_step + power * samples_per_block_);
        }
        affordable = std::clamp(sum / count, 0.01, 1.0);
        floor = std::min(floor, std::max((1 - square(i + 1) * 3e-6) * gain_floor_, affordable));
    }
    gain_floor_ = floor;
    return std::min(floor, affordable);
}

// Down at once and up slowly, from a memory that a short dip hardly lowers.
void PowerRegulator::move_gain(double wanted, int block_total) {
    const double pace = 0.75 * block_total / 2048;
    const double gain = std::min(gain_memory_ * std::pow(1.0005 - 3e-4 * square(release_state_), pace), wanted);
    const double memory = std::max(gain, (1 - 0.01 * pace) * gain_memory_);
    release_state_ = std::clamp(release_state_ + 0.00125 * pace + 16 * (memory - gain_memory_), 0.0, 1.0);
    gain_memory_ = memory;
    gain_ = static_cast<float>(gain);
}

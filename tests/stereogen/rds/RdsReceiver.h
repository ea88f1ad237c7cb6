#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <span>
#include <string>
#include <vector>

#include "stereogen/rds/RdsTestBench.h"

// Receives RDS from a composite as a radio does: carrier and bit clock from the pilot, bits, blocks, groups, texts.
// Everything but the group type helpers is written against the standard, not with the encoder's code.
class RdsReceiver {
public:
    explicit RdsReceiver(int rate) : samplesPerBit_(rate / 1187.5) {}

    // composite, and a sine in phase with its pilot.
    void Receive(std::span<const int32_t> composite, std::span<const int32_t> pilot) {
        double amplitude = 1;
        for (const int32_t sample : pilot) amplitude = std::max(amplitude, std::abs(static_cast<double>(sample)));
        std::vector<double> baseband;
        std::vector<size_t> cycles;  // where they begin
        for (size_t i = 0; i < composite.size(); ++i) {
            const double sine = pilot[i] / amplitude;
            baseband.push_back(composite[i] * (3 * sine - 4 * sine * sine * sine));
            if (i > 0 && pilot[i - 1] < 0 && pilot[i] >= 0) cycles.push_back(i);
        }
        // A bit lasts 16 cycles: it begins where the symbols come out strongest.
        std::vector<double> best;
        double strongest = -1;
        for (size_t offset = 0; offset < 16; ++offset) {
            std::vector<double> symbols;
            double strength = 0;
            for (size_t c = offset; c + 17 < cycles.size(); c += 16) {
                symbols.push_back(MatchSymbol(baseband, cycles[c]));
                strength += std::abs(symbols.back());
            }
            if (strength / static_cast<double>(symbols.size()) <= strongest) continue;
            strongest = strength / static_cast<double>(symbols.size());
            best = symbols;
        }
        for (size_t i = 1; i < best.size(); ++i) TakeBit((best[i] > 0) != (best[i - 1] > 0));
    }

    std::vector<RdsGroup> groups;

    int GetPi() const { return groups.empty() ? -1 : WordOf(groups.back(), 0); }
    std::string GetPs() const { return Collect(0, 8, 3, 2); }
    bool IsStereo() const {
        return std::ranges::any_of(groups, [](const RdsGroup& g) { return TypeOf(g) == 0 && (WordOf(g, 1) & 7) == 7; });
    }
    std::string GetRt() const {
        const std::string text = Collect(4, 64, 15, 4);
        return text.substr(0, text.find('\r'));
    }

    // What RadioText Plus marks as this content type in the text.
    std::string GetTagged(int contentType) const {
        constexpr int kRegistration = 6, kApplication = 0x4BD7;
        int tagGroup = -1;
        std::string found;
        for (const RdsGroup& group : groups) {
            const int b = WordOf(group, 1), c = WordOf(group, 2), d = WordOf(group, 3);
            if (TypeOf(group) == kRegistration && d == kApplication) tagGroup = b & 31;
            if (TypeOf(group) != tagGroup || ((b & 7) << 3 | c >> 13) != contentType) continue;
            found = GetRt().substr(static_cast<size_t>(c >> 7 & 63), static_cast<size_t>(c >> 1 & 63) + 1);
        }
        return found;
    }

private:
    double MatchSymbol(const std::vector<double>& baseband, size_t start) const {
        double sum = 0;
        for (size_t i = 0; i < static_cast<size_t>(samplesPerBit_) && start + i < baseband.size(); ++i) {
            sum += baseband[start + i] * std::sin(2 * std::numbers::pi * static_cast<double>(i) / samplesPerBit_);
        }
        return sum;
    }

    void TakeBit(bool bit) {
        last104_.insert(last104_.end(), bit);
        if (last104_.size() > 104) last104_.erase(last104_.begin());
        if (last104_.size() < 104) return;
        constexpr std::array<uint32_t, 4> kOffsets = {0x0FC, 0x198, 0x168, 0x1B4};
        constexpr uint32_t kOffsetOfVersionB = 0x350;
        RdsGroup group{};
        for (size_t block = 0; block < 4; ++block) {
            for (size_t i = 0; i < 26; ++i) group[block] = group[block] << 1 | (last104_[block * 26 + i] ? 1 : 0);
            const uint32_t syndrome = Remainder(group[block]);
            if (syndrome != kOffsets[block] && !(block == 2 && syndrome == kOffsetOfVersionB)) return;
        }
        groups.push_back(group);
        last104_.clear();
    }

    static uint32_t Remainder(uint32_t word) {
        for (int bit = 25; bit >= 10; --bit) {
            if (word >> bit & 1) word ^= 0x5B9U << (bit - 10);
        }
        return word;
    }

    // The text of the groups of one kind; places where nothing came are "?".
    std::string Collect(int type, size_t length, int addressMask, size_t step) const {
        std::string text(length, '?');
        for (const RdsGroup& group : groups) {
            if (TypeOf(group) != type) continue;
            const size_t start = static_cast<size_t>(WordOf(group, 1) & addressMask) * step;
            for (size_t i = 0; i < step; ++i) {
                const int word = WordOf(group, step == 2 || i >= 2 ? 3 : 2);
                text[start + i] = static_cast<char>(i % 2 == 0 ? word >> 8 : word & 0xFF);
            }
        }
        return text;
    }

    const double samplesPerBit_;
    std::vector<bool> last104_;
};

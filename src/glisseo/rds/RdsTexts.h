#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "glisseo/rds/RdsBlockSync.h"
#include "platform/threads/Clock.h"

// Collects station name, RadioText and clock time from RDS groups. Texts stay in the RDS character set and end with a
// 0; they are arrays, so that an audio thread may keep and copy them.
class CRdsTexts {
public:
    struct Shown {
        std::array<char, 9> ps{};
        std::array<char, 65> rt{};
        platform::SystemTime clockTime;           // local time of the station
        platform::TickMs clockTick = 0;           // when it came; 0: the station tells none
        platform::TickMs psTime = 0, rtTime = 0;  // when a piece of the whole text came last
    };

    // True when there is something new to show.
    bool TakeGroup(const RdsWords& words, platform::TickMs now);
    const Shown& Get() const { return shown_; }

private:
    // Texts come in segments and may change at any time, also between two of them.
    struct Pieces {
        std::array<char, 64> text{};
        uint32_t received = 0;  // a bit for each segment
        int last = -1;

        void Take(int segment, std::span<const char> characters);
        bool HasFirst(int segments) const { return (~received & ((1U << segments) - 1)) == 0; }
    };

    bool TakePs(const RdsWords& words, platform::TickMs now);
    bool TakeRt(const RdsWords& words, bool isShort, platform::TickMs now);
    bool TakeClockTime(const RdsWords& words, platform::TickMs now);

    Pieces ps_, rt_;
    int rtKind_ = -1;
    Shown shown_;
};

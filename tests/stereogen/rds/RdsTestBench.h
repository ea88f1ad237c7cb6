#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "platform/threads/Clock.h"
#include "stereogen/rds/RdsEncoder.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

inline int TypeOf(const RdsGroup& group) {
    return static_cast<int>(group[1] >> 21);
}  // 0A is 0, 0B 1
inline int WordOf(const RdsGroup& group, int block) {
    return static_cast<int>(group[block] >> 10 & 0xFFFF);
}

inline std::string TextOf(const RdsGroup& group) {
    char text[40];
    std::snprintf(text, sizeof(text), "%04X %04X %04X %04X", WordOf(group, 0), WordOf(group, 1), WordOf(group, 2),
                  WordOf(group, 3));
    return text;
}

// An RDS unit whose clock moves on by one group with each group.
class RdsTestBench {
public:
    explicit RdsTestBench(int second = 30, int localOffsetMinutes = 345)
        : now_{platform::SystemTimeToFileTime(
                   {.year = 2026, .month = 2, .day = 28, .hour = 23, .minute = 58, .second = second}),
               localOffsetMinutes * int64_t{600'000'000}} {}

    RdsGroup Next() {
        RdsGroup group{};
        rds.encoder->NextGroup(group);
        return group;
    }
    std::vector<RdsGroup> Take(int count) {
        std::vector<RdsGroup> groups;
        while (count-- > 0) groups.push_back(Next());
        return groups;
    }
    // Group types as they follow each other, "0A 2A 0A".
    std::string TakeTypes(int count) {
        std::string types;
        for (const RdsGroup& group : Take(count)) {
            types += (types.empty() ? "" : " ") + std::to_string(TypeOf(group) / 2) + (TypeOf(group) % 2 ? "B" : "A");
        }
        return types;
    }
    RdsGroup NextOfType(int type, int limit = 2000) {
        RdsGroup group = Next();
        while (TypeOf(group) != type && limit-- > 0) group = Next();
        return group;
    }

    void SetClockBack(int seconds) { now_.utc -= seconds * platform::kFileTimePerSecond; }

private:
    RdsWallTime now_;

public:
    RdsGenerator rds{[this] {
        now_.utc += static_cast<int64_t>(kRdsGroupSeconds * 1e7);
        return now_;
    }};
};

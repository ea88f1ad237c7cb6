// Writes what the RDS encoder sends, for other people's decoders. See README.md beside this file.
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/files/File.h"
#include "stereogen/rds/DemoStation.h"
#include "stereogen/rds/RdsEncoder.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

namespace {

constexpr int kRate = 192000;
constexpr float kPilotLevel = 0.09f;
constexpr float kRdsLevel = 0.04f;

// Three bytes a block: low byte, high byte, position.
std::vector<uint8_t> Blocks(RdsGenerator& rds, int seconds) {
    std::vector<uint8_t> out;
    for (int i = 0; i < seconds * 1187.5 / 104; ++i) {
        if (i == seconds * 11 / 2) StartDemoTraffic(rds);
        RdsGroup group;
        if (!rds.encoder->NextGroup(group)) continue;
        for (int block = 0; block < 4; ++block) {
            const uint32_t information = group[block] >> 10;
            const bool isVersionB = block == 2 && group[2] == RdsMakeBlock(information, kRdsOffsetC2);
            out.push_back(information & 0xFF);
            out.push_back(information >> 8);
            out.push_back(isVersionB ? 4 : block);
        }
    }
    return out;
}

// 32-bit floats, a pilot and RDS alone.
std::vector<uint8_t> Composite(RdsGenerator& rds, int seconds) {
    StGen_SetModulatorRate(rds, kRate);
    StGen_SetRdsOutputEnabled(rds, true);
    std::vector<uint8_t> out;
    out.reserve(sizeof(float) * kRate * seconds);
    for (int i = 0; i < seconds * kRate; ++i) {
        const RdsSample sample = rds.NextSample();
        const float value = kPilotLevel * sample.pilot + kRdsLevel * sample.carrier * sample.baseband;
        const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
        out.insert(out.end(), bytes, bytes + sizeof(value));
    }
    return out;
}

}  // namespace

int main(int argc, char** argv) {
    const std::string kind = argc > 1 ? argv[1] : "";
    if (argc != 4 || (kind != "blocks" && kind != "composite")) {
        std::fprintf(stderr, "usage: rds_stream blocks|composite SECONDS FILE\n");
        return 2;
    }
    // Written faster than real time, so the clock counts the groups.
    RdsWallTime now = RdsSystemTime();
    RdsGenerator rds([&now] {
        now.utc += static_cast<int64_t>(kRdsGroupSeconds * 1e7);
        return now;
    });
    SetUpDemoStation(rds);
    const int seconds = std::atoi(argv[2]);
    const std::vector<uint8_t> data = kind == "blocks" ? Blocks(rds, seconds) : Composite(rds, seconds);
    platform::CFile file;
    if (!file.Open(argv[3], platform::CFile::Mode::Write) || !file.Write(data)) {
        std::fprintf(stderr, "cannot write %s\n", argv[3]);
        return 1;
    }
}

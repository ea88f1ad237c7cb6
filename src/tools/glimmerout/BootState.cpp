#include "glimmerout/BootState.h"

#include "nfcommonlib/data/numbers/LittleEndian.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/Clock.h"

namespace glimmerout {
namespace {

constexpr uint32_t kSettleMs = 100;
constexpr uint8_t kContrast = 132, kBacklight = 50;
constexpr int kOutputs = 12;
constexpr size_t kVersionAt = 1;  // in the module's flash memory, behind a length

std::optional<uint32_t> ReadVersion(CLcdLink& link) {
    constexpr uint8_t kBytes = 5;
    const std::optional<Bytes> flash = link.Send({kReadFlash, {kBytes}});
    if (!flash || flash->size() != kBytes) return std::nullopt;
    return ReadLittleEndian<uint32_t>(*flash, kVersionAt);
}

bool WriteVersion(CLcdLink& link, uint32_t version) {
    Bytes flash = {8, 0, 0, 0, 0, 0xBB, 0xBB, 0xBB, 0xBB};
    WriteLittleEndian(flash, kVersionAt, version);
    return link.Send({kWriteFlash, flash}).has_value();
}

bool ShowPicture(CLcdLink& link, const Bytes& picture) {
    if (!link.Send(MakeGraphicsSetup()) || !link.Send({kClearScreen})) return false;
    platform::SleepMs(kSettleMs);
    for (int row = 0; row < kLcdHeight; row += kBandRows) {
        if (!link.Send(MakeBand(picture, row, kBandRows))) return false;
        platform::SleepMs(kSettleMs);
    }
    platform::SleepMs(kSettleMs);
    return true;
}

bool SetLevels(CLcdLink& link) {
    if (!link.Send({kSetContrast, {kContrast}}) || !link.Send(MakeLights(kBacklight, 0))) return false;
    for (int led = 0; led < kOutputs; ++led) {
        if (!link.Send(MakeLed(led, 0))) return false;
    }
    return true;
}

}  // namespace

// The version goes last, so that the next run repairs what a failed one has left.
bool SaveDefaults(CLcdLink& link, const Bytes& picture, uint32_t version) {
    if (!link.Open()) return false;
    if (version != 0) {
        DebugPrintf("SaveDefaults.. new version %08x\n", version);
        const std::optional<uint32_t> stored = ReadVersion(link);
        if (!stored) return false;
        DebugPrintf("current version %08x\n", *stored);
        if (stored == version) return true;
        DebugPrintf("Needs Update!\n");
    }
    return ShowPicture(link, picture) && SetLevels(link) && link.Send({kStoreBootState}) &&
           (version == 0 || WriteVersion(link, version));
}

}  // namespace glimmerout

#include "nfcommonlib/threads/ThreadPriority.h"

#include <algorithm>
#include <array>

#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kHighestBasePriority = 31;
constexpr int kNormalBasePriority = 8;
constexpr int kTimeCritical = 15;
constexpr int kHighest = 2;

// In a process that runs in real time all threads do, in the order of their codes.
constexpr int kRealtimeNormal = 24;
constexpr int kRealtimeLowest = 16;

constexpr std::array kAudioNames = {"AUDIO_LOW",     "AUDIO_NORMAL",     "AUDIO_HIGH",     "AUDIO_CRITICAL",
                                    "PRO_AUDIO_LOW", "PRO_AUDIO_NORMAL", "PRO_AUDIO_HIGH", "PRO_AUDIO_CRITICAL"};

struct NamedLevel {
    int code;
    const char* name;
};
constexpr NamedLevel kLevels[] = {{-15, "IDLE"},       {-2, "LOWEST"}, {-1, "BELOW_NORMAL"}, {0, "NORMAL"},
                                  {1, "ABOVE_NORMAL"}, {2, "HIGHEST"}, {15, "TIME_CRITICAL"}};

bool IsAudioPriority(int code) {
    return code >= kAudioPriorityBase && code < kAudioPriorityBase + static_cast<int>(kAudioNames.size());
}

int RealtimeBasePriority(int code) {
    return std::clamp(code, kRealtimeLowest - kRealtimeNormal, kHighestBasePriority - kRealtimeNormal) +
           kRealtimeNormal;
}

// The system's real-time order (1 to 99) stays below that of its interrupt threads (50). In a program that runs in real
// time, normal and idle threads come behind the stereo generator's (10 and 11).
int SystemOrderOfBase(int basePriority) {
    const int order = basePriority - kTimeCritical;
    return order > 0 && basePriority <= kRealtimeNormal ? order : 20 + order;
}
int SystemOrderOfAudio(int code) {
    return 40 + (code - kAudioPriorityBase);
}

bool SetBasePriority(uint32_t threadId, int basePriority) {
    if (basePriority >= kTimeCritical) {
        return platform::SetThreadPriority(threadId, kTimeCritical, SystemOrderOfBase(basePriority));
    }
    return platform::SetThreadPriority(threadId, (basePriority - kNormalBasePriority) / 2);
}

}  // namespace

bool IsActualPriority(int code) {
    return code >= kActualPriorityBase && code <= kActualPriorityBase + kHighestBasePriority;
}

std::string ThreadPriorityName(int code) {
    if (platform::IsRealtimeProcess()) return "RT " + std::to_string(RealtimeBasePriority(code));
    if (IsActualPriority(code)) return "ACTUAL " + std::to_string(code - kActualPriorityBase);
    if (IsAudioPriority(code)) return kAudioNames[static_cast<size_t>(code - kAudioPriorityBase)];
    for (const NamedLevel& level : kLevels) {
        if (level.code == code) return level.name;
    }
    return "Unknown (" + std::to_string(code) + ")";
}

int WindowsPriorityLevel(int code) {
    if (!IsActualPriority(code)) return std::min(code, kTimeCritical);
    const int basePriority = code - kActualPriorityBase;
    return basePriority >= kTimeCritical ? kTimeCritical : std::min(basePriority, kHighest);
}

bool SetThreadPriorityCode(uint32_t threadId, int code) {
    if (IsActualPriority(code)) {
        const CActualThreadPriority& actual = CActualThreadPriority::Get();
        if (actual.IsSupported()) return actual.SetActual(threadId, code - kActualPriorityBase);
    }
    if (IsAudioPriority(code)) {
        return platform::SetThreadPriority(threadId, kTimeCritical, SystemOrderOfAudio(code));
    }
    if (platform::IsRealtimeProcess()) return SetBasePriority(threadId, RealtimeBasePriority(code));
    return platform::SetThreadPriority(threadId, WindowsPriorityLevel(code));
}

const CActualThreadPriority& CActualThreadPriority::Get() {
    static CNeverDestroyed<CActualThreadPriority> priority;
    return priority.Get();
}

CActualThreadPriority::CActualThreadPriority() {
    platform::CThread probe;
    const bool started = probe.Start("priority probe", [this] {
        const uint32_t id = platform::CurrentThreadId();
        supported_ = SetActual(id, kRealtimeNormal) && SetActual(id, kNormalBasePriority);
    });
    probe.Join();
    supported_ = supported_ && started;
}

bool CActualThreadPriority::SetActual(uint32_t threadId, int basePriority) const {
    return SetBasePriority(threadId, std::clamp(basePriority, 0, kHighestBasePriority));
}

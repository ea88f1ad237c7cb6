#pragma once

#include <cstdint>
#include <string>

// Priority codes of threads, as settings and pages know them:
//   -15 IDLE, -2 LOWEST, -1, 0 NORMAL, 1, 2 HIGHEST, 15 TIME_CRITICAL
//   4096 + n   base priority n, 0 to 31
//   65536 to 65543   the audio classes
inline constexpr int kActualPriorityBase = 4096;
inline constexpr int kAudioPriorityBase = 65536;

bool IsActualPriority(int code);
std::string ThreadPriorityName(int code);
int WindowsPriorityLevel(int code);  // -15 to 15

// False when the system refuses it.
bool SetThreadPriorityCode(uint32_t threadId, int code);

// Sets base priorities directly, 0 to 31. Needs rights that a plain user does not have.
class CActualThreadPriority {
public:
    static const CActualThreadPriority& Get();
    CActualThreadPriority();
    bool IsSupported() const { return supported_; }
    bool SetActual(uint32_t threadId, int basePriority) const;

private:
    bool supported_ = false;
};

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/system/CpuTimes.h"

// How busy the processors are. All loads are means since the call before; the first call has nothing to compare with
// and gives 0. An object belongs to one thread at a time.

class CCpuUsage {
public:
    virtual ~CCpuUsage() = default;
    int GetCpuUsage();  // of the whole machine, in per cent

private:
    platform::CpuTimes last_;
};

// Load of every processor core, and this process's share of the machine.
class CCpuCoreLoads {
public:
    // False when the system gave no figures, and the first time; the loads are then as before.
    bool Update();

    const std::vector<float>& GetCores() const { return cores_; }  // per cent

    // "CPU Cores 0, 3 pegged" when cores have no time left; empty when all have.
    std::string GetPeggedText() const;

    // --- Idle: no program switches these on ---
    float GetHighest() const;
    float GetLowest() const;
    float GetProcess() const { return process_; }

private:
    std::vector<platform::CpuTimes> last_;
    int64_t lastProcessTimeUs_ = 0, lastTimeUs_ = 0;
    std::vector<float> cores_;
    float process_ = 0;
};

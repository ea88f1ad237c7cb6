#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "nfcommonlib/data/buffers/SharedMemory.h"

// A small block of shared memory through which other programs reach the running engine: it says who runs, and they ask
// it to stop its work, to restart or to leave its configuration files alone. Installers and tools rely on its layout.
struct NfProcBaseIpcBlock {
    static constexpr int kSize = 1328;
    static constexpr int kVersion = 0, kVersionBytes = 32;
    static constexpr int kProgramPath = 32, kProgramPathBytes = 260;
    static constexpr int kCommandLine = 292, kCommandLineBytes = 1024;
    static constexpr int kHaltWhilePID = 1316;     // a service halts while this process runs; 32 bits
    static constexpr int kBlockConfigSave = 1320;  // these are single bytes
    static constexpr int kIsService = 1321;
    static constexpr int kIsCommandLineTest = 1322;
    static constexpr int kRestartService = 1324;
    static constexpr int kPrimeKillNow = 1325;
};

// Either end of the block. Requests are single bytes or one word, written and read without a lock.
class CNfProcBaseIpcView {
public:
    explicit CNfProcBaseIpcView(std::unique_ptr<CSharedMemory> memory);

    uint8_t GetByte(int offset) const;
    void SetByte(int offset, uint8_t value);
    uint32_t GetHaltWhilePID() const;
    std::string GetText(int offset, int bytes) const;
    void SetText(int offset, int bytes, const std::string& text);  // cut to fit, with its end

private:
    const std::unique_ptr<CSharedMemory> memory_;
    uint8_t* const data_;
};

struct NfProcBaseIpcInfo {
    std::string uniqueName, version, programPath, commandLine;
    bool isService = false, isCommandLineTest = false;
};

// The engine's end. Null when there can be none; the engine then runs without.
std::unique_ptr<CNfProcBaseIpcView> CreateNfProcBaseIpc(const NfProcBaseIpcInfo& info);

// A visitor's end. Null unless an engine of this name and version runs.
std::unique_ptr<CNfProcBaseIpcView> OpenNfProcBaseIpc(const std::string& uniqueName, const std::string& version);

#include <benchmark/benchmark.h>

#include "nfcommonlib/logs/LogMgr.h"
#include "platform/files/File.h"

namespace {

// What a line costs the thread that logs it, while the writer stores the lines.
void LogLine(benchmark::State& state) {
    const std::string folder = platform::TempFolder() + "/log_benchmark";
    CLogMgr manager;
    CLogMgrConfig config;
    config.logs.push_back({.fifoBytes = 1 << 24, .name = "Event"});
    config.folder = folder;
    manager.Configure(config);
    CLogMgrClient client;
    client.SetLogMgr(&manager, "Event");
    for (auto _ : state) client.Log(kLogInfo, "Input %i: level %.1f dB, %s", 3, -12.5, "silence ended");
    manager.Shutdown();
    if (!platform::RemoveFolderTree(folder)) state.SkipWithError("cannot remove the logs");
}
BENCHMARK(LogLine);

}  // namespace

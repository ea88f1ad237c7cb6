#include <atomic>

#include <benchmark/benchmark.h>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "platform/files/File.h"

namespace {

struct CListener : CNfParameterCallback {
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override { ++calls; }
    std::atomic<int64_t> calls{0};
};

std::unique_ptr<CNfBuilder> MakeTree(int count, CNfParameterCallback* owner) {
    auto builder = std::make_unique<CNfBuilder>();
    builder->usesVisualisation = false;
    for (int i = 0; i < count; ++i) {
        auto p = CNfParameter::Create(owner);
        p->key = i == 0 ? "presetname" : "parameter[" + std::to_string(i) + "]";
        p->title = MakeTitle("Band Threshold: %.02f dBFS|Threshold: %.0f dB|Thr: %.0f");
        p->curve = 14;
        if (i == 0) {
            p->dataType = nfstring;
            p->Set(NfFlag::xPreset);
        }
        if (i % 10 == 1) {
            p->controlType = nfmultistring;
            for (int k = 0; k < 6; ++k) p->AddMultistringItem(MakeTitle("Some Choice|Choice|C"), k, "choice");
        }
        if (i > 1 && i % 4 == 0) p->AddAutoGrayCondition(NfGray::Less, builder->GetParameter(1), 3);
        builder->AddParameter(std::move(p));
    }
    return builder;
}

// A parameter of a tree: its owner, four listeners, the notice for the owner.
void SetValueWithFourListeners(benchmark::State& state) {
    CListener owner, listeners[4];
    const auto tree = MakeTree(10, &owner);
    tree->Finalize();
    CNfParameter& p = *tree->GetParameter(5);
    for (CListener& listener : listeners) p.AddCallback(&listener);
    int value = 0;
    for (auto _ : state) p.SetValue(nullptr, value = (value + 1) % 100);
    tree->Stop();
}
BENCHMARK(SetValueWithFourListeners);

// The same on several threads, each with a parameter of its own.
void SetValueFromManyThreads(benchmark::State& state) {
    static CListener owner;
    static const auto tree = [] {
        auto made = MakeTree(100, &owner);
        made->Finalize();
        return made;
    }();
    CListener listener;
    CNfParameter& p = *tree->GetParameter(5 + state.thread_index() * 2);
    p.AddCallback(&listener);
    int value = 0;
    for (auto _ : state) p.SetValue(nullptr, value = (value + 1) % 100);
    p.RemoveCallback(&listener);
}
BENCHMARK(SetValueFromManyThreads)->Threads(1)->Threads(4)->UseRealTime();

void GetValue(benchmark::State& state) {
    int16_t variable = 5;
    CNfParameter p(nullptr);
    p.Bind(&variable);
    p.Finalize();
    for (auto _ : state) benchmark::DoNotOptimize(p.GetValue());
}
BENCHMARK(GetValue);

void LoadPresetOf500Values(benchmark::State& state) {
    const std::string folder = platform::TempFolder() + "/nf-benchmark-presets/";
    CListener owner;
    const auto tree = MakeTree(501, &owner);
    tree->AddPresetManager(std::make_unique<CNfPresetFileManager>(MakeTitle("Presets"), "amx", "core", folder.c_str()));
    tree->Finalize();
    CNfCoreDescriptor& core = *tree->FindCoreDescriptor(0, 0);
    bool isSound = core.SavePresetWithFlag("A", false);
    for (int i = 1; i <= 500; ++i) tree->GetParameter(i)->SetValue(nullptr, i % 6);
    isSound = isSound && core.SavePresetWithFlag("B", false);
    bool isFirst = false;
    for (auto _ : state) isSound = core.LoadPreset((isFirst = !isFirst) ? "A" : "B") && isSound;
    if (!isSound) state.SkipWithError("no preset");
    tree->Stop();
    (void)platform::RemoveFolderTree(folder);
}
BENCHMARK(LoadPresetOf500Values)->Unit(benchmark::kMicrosecond);

void WriteAndRead5000Descriptors(benchmark::State& state) {
    const auto tree = MakeTree(5000, nullptr);
    tree->Finalize();
    CSerialize out;
    size_t bytes = 0;
    for (auto _ : state) {
        for (int i = 0; i < tree->GetParameterCount(); ++i) {
            NfWriteParameter(out, *tree->GetParameter(i), 0);
            const auto written = out.GetWritten();
            CNfParameter read(nullptr);
            if (!NfReadParameter(written.data(), static_cast<int>(written.size()), read, nullptr))
                state.SkipWithError("");
            bytes += written.size();
        }
    }
    state.SetBytesProcessed(static_cast<int64_t>(bytes));
    tree->Stop();
}
BENCHMARK(WriteAndRead5000Descriptors)->Unit(benchmark::kMillisecond);

}  // namespace

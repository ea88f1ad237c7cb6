#include <atomic>
#include <chrono>
#include <cstdlib>
#include <random>
#include <thread>

#include <gtest/gtest.h>

#include "newframeworklib/groups/NfProxyParameter.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "platform/threads/Clock.h"
#include "support/TempFolder.h"

// Changes come from everywhere at once. Most of what this test finds it finds under the thread sanitizer; a longer run:
// NF_TEST_SECONDS=10.

namespace {

using TreeThreads = CTempFolderTest;

constexpr int kParameters = 200;

double RunSeconds() {
    const char* const text = std::getenv("NF_TEST_SECONDS");
    return text ? std::atof(text) : 0.3;
}

// The block that owns the parameters: counts its notices and sets one of its own parameters from inside.
struct CBlock : CNfParameterCallback {
    void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) override {
        if (!parameter && (kind == NfKind::Changed || kind == NfKind::ClientChanged)) ++notices;
        if (parameter && kind == NfKind::Changed && parameter != status) status->SetValue(this, parameter->GetValue());
    }
    CNfParameter* status = nullptr;
    std::atomic<int> notices{0};
};

// A page or a connection that comes and goes. Being told after its end is a fault.
struct CVisitor : CNfObjectClient {
    ~CVisitor() override { isAlive = false; }
    void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int, void*) override {
        EXPECT_TRUE(isAlive);
        if (parameter) sum += parameter->GetValue();
    }
    std::atomic<bool> isAlive{true};
    std::atomic<int64_t> sum{0};
};

TEST_F(TreeThreads, ChangeWatchAndSaveAtOnce) {
    CVirtualPreset_file file;
    file.ConstructFromPath((folder_ + "/main.txt").c_str());
    CBlock block;
    CNfBuilder builder;
    builder.usesVisualisation = false;
    builder.primaryFile = &file;
    std::vector<CNfParameter*> parameters;
    for (int i = 0; i < kParameters; ++i) {
        auto p = CNfParameter::Create(&block);
        p->key = i == 0 ? "presetname" : "p" + std::to_string(i);
        p->title = MakeTitle("P: %.0f");
        if (i == 0) {
            p->controlType = nftext;
            p->dataType = nfstring;
            p->Set(NfFlag::xPreset);
        }
        if (i % 10 == 1) {
            p->controlType = nfmultistring;
            p->Set(NfFlag::StoreByIdentifier);
            p->AddMultistringItem(MakeTitle("A"), 0, "a");
            p->AddMultistringItem(MakeTitle("B"), 1, "b");
        }
        if (i % 10 == 2) p->dataType = nfstring;
        if (i % 10 == 3) p->AddAutoGrayCondition(NfGray::Greater, parameters[static_cast<size_t>(i - 3)], 50);
        if (i % 10 == 4) p->AddAutoGrayCondition(NfGray::Greater, parameters[static_cast<size_t>(i - 1)], 50);
        parameters.push_back(builder.AddParameter(std::move(p)));
    }
    CNfParameter* const link = builder.AddParameter(CNfParameter::ConstructLinked(&block, parameters[5]));
    CNfParameter* const proxy = builder.AddParameter(std::make_unique<CNfProxyParameter>(nullptr, parameters[6]));
    auto label = CNfParameter::Create(&block);
    label->key = "status";
    label->controlType = nftext;
    CNfParameter* const status = builder.AddParameter(std::move(label));
    parameters.insert(parameters.end(), {link, proxy, status});
    block.status = status;
    builder.AddPresetManager(
        std::make_unique<CNfPresetFileManager>(MakeTitle("Presets"), "amx", "core", (folder_ + "/presets").c_str()));
    builder.Finalize();
    CNfCoreDescriptor* const core = builder.FindCoreDescriptor(0, 0);
    ASSERT_TRUE(core->SavePresetWithFlag("One", false));

    std::atomic<bool> isOver{false};
    const auto pick = [&](std::minstd_rand& random) { return parameters[random() % parameters.size()]; };
    const std::function<void(std::minstd_rand&)> jobs[] = {
        [&](auto& random) { pick(random)->SetValue(nullptr, static_cast<int>(random() % 100), NF_CLIENT); },
        [&](auto& random) { pick(random)->SetValue(nullptr, static_cast<int>(random() % 100)); },
        [&](auto& random) { pick(random)->SetValueText(nullptr, std::to_string(random() % 100), NF_CLIENT); },
        [&](auto& random) {
            CVisitor visitor;
            CNfParameter* const p = pick(random);
            builder.RegisterClient(&visitor);
            p->AddCallback(&visitor);
            p->SetValue(nullptr, static_cast<int>(random() % 100));
            p->RemoveCallback(&visitor);
            builder.UnregisterClient(&visitor);
        },
        [&](auto& random) {
            CNfParameter* const p = pick(random);
            CStringAbbr title;
            p->GetTitleWithValue(title);
            (void)p->GetGrayExplanation();
            CSerialize out;
            NfWriteParameter(out, *p, 0);
        },
        [&](auto& random) {
            const std::vector<CNfParameterMultistringItem> items = {
                {MakeTitle("B"), static_cast<int>(random() % 5), "b"}, {MakeTitle("A"), 9, "a"}};
            parameters[1]->UpdateMultiStringListTo(&items, nullptr);
            parameters[8]->SetTitle(nullptr, MakeTitle(random() % 2 ? "X: %.0f" : "Y"));
            (void)parameters[8]->SetAuxBytes(nullptr, &items, static_cast<int>(random() % 8));
        },
        [&](auto& random) {
            builder.SaveState();
            EXPECT_TRUE(file.Save());
            if (random() % 4 == 0) {
                EXPECT_TRUE(core->SavePresetWithFlag("Two", false));
            }
        },
        [&](auto& random) {
            EXPECT_TRUE(core->LoadPreset("One"));
            if (random() % 2) core->RecallBackup();
        },
    };
    std::vector<std::thread> threads;
    for (const auto& job : jobs) {
        threads.emplace_back([&, seed = threads.size() + 1] {
            std::minstd_rand random(static_cast<unsigned>(seed));
            while (!isOver) job(random);
        });
    }
    std::this_thread::sleep_for(std::chrono::duration<double>(RunSeconds()));
    const int64_t patienceUs = platform::MonotonicUs() + 60'000'000;  // for a busy machine
    while (block.notices == 0 && platform::MonotonicUs() < patienceUs) platform::SleepMs(10);
    isOver = true;
    for (std::thread& thread : threads) thread.join();
    EXPECT_GT(block.notices, 0);

    // When all is quiet the files hold what the tree holds.
    builder.SaveState();
    EXPECT_EQ(CVirtualPreset_item::GetValueText(file.FindSection(": ") ? file.FindItem(": ", "p7") : nullptr),
              parameters[7]->GetValueText());
    EXPECT_EQ(link->GetValue(), parameters[5]->GetValue());
    builder.Stop();
}

}  // namespace

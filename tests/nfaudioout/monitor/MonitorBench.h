#pragma once

#include <functional>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "platform/threads/Event.h"

// A tree of one core with audio sets, and settings that the test may write before it is finalised.
class CMonitorTree {
public:
    CMonitorTree() {
        SetNfLogSink([](LogLevel, const char* text) { ADD_FAILURE() << text; });
        settings.ConstructEmpty();
        tree.SetContext({MakeTitle("Engine", "E"), MakeTitle("Monitor", "mon"), {}, 0, 0});
        tree.primaryFile = &settings;
        tree.usesVisualisation = false;
    }
    ~CMonitorTree() { SetNfLogSink(nullptr); }

    CNfAudioSet& AddSet(const char* key, int type, int rate = 48000, uint32_t flags = kNfAudioRoutable, int value = 0) {
        return *tree.GetCurrentAudioList()->CreateAudioSet({.title = MakeTitle(key, key),
                                                            .type = type,
                                                            .sampleRate = rate,
                                                            .sampleWidth = 1,
                                                            .flags = flags,
                                                            .setValue = value});
    }
    void Store(const char* key, const char* text) {
        CVirtualPreset_item::SetValue(settings.FindOrAddItem("E: mon", key), text);
    }
    CNfParameter* Find(const char* key) { return tree.FindParameter(0, 0, key); }
    void Set(const char* key, const std::string& text) { Find(key)->SetValueText(nullptr, text, NF_CLIENT); }

    // One steady level for each channel.
    static void Push(CNfAudioSet& set, const std::vector<int32_t>& levels, int frames) {
        std::vector<std::vector<int32_t>> samples;
        std::vector<const int32_t*> rows;
        for (const int32_t level : levels) rows.push_back(samples.emplace_back(frames, level).data());
        set.ApplyDelay(rows.data(), frames);
    }

    CVirtualPreset_file settings;
    CNfBuilder tree;
};

// A second thread that works only while the first waits, so that a test sets the pace of both.
class CSteppedThread {
public:
    ~CSteppedThread() {
        work_ = nullptr;
        go_.Set();
    }
    void Run(std::function<void()> work) {
        work_ = std::move(work);
        go_.Set();
        done_.Wait();
    }

private:
    std::function<void()> work_;
    platform::CEvent go_, done_;
    std::jthread thread_{[this] {
        for (go_.Wait(); work_; go_.Wait()) {
            work_();
            done_.Set();
        }
    }};
};

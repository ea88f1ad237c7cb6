#pragma once

#include <cmath>
#include <functional>
#include <numbers>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "corvexlib/Corvex_Trevo.h"
#include "corvexlib/TrevoParamsNf.h"
#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "support/Signals.h"

// A tree with the parameters of the stereo generator, and the generator: nothing else of the engine. It does what the
// engine's processing thread does, as fast as the machine can.
class CEngineBench {
public:
    enum Core : int { kIo, kLocalProcessor, kRds };
    static constexpr int kRate = 48000, kCompositeRate = 4 * kRate;

    explicit CEngineBench(const std::function<void(Corvex_Trevo_RDS_Setup&)>& change = nullptr) {
        SetNfLogSink([](LogLevel, const char* text) { ADD_FAILURE() << text; });  // nothing may be wrong with the tree
        EXPECT_TRUE(generator.Setup({.sampleRate = kRate, .workerThreads = 0}));
        EnterCore(kIo, "io");
        auto list = std::make_unique<CNfVisMeters>(MakeTitle("Stereo Generator|FM"));
        meters = list.get();
        generator.DefineClipMeters(*meters);
        builder.AddVis(std::move(list));
        params.Declare(builder);
        EnterCore(kLocalProcessor, "proc");
        params.DeclareLocal(builder);
        EnterCore(kRds, "rds");
        Corvex_Trevo_RDS_Setup rds{.builder = &builder, .externalInputs = true, .monoLevel = true};
        if (change) change(rds);
        generator.DefineRdsParameters(rds);
        builder.usesVisualisation = false;
        builder.Finalize();
        params.UpdateStatus(false, 1);
    }
    ~CEngineBench() {
        builder.Stop();
        generator.Stop();
        generator.Close();
        SetNfLogSink(nullptr);
    }

    CNfParameter& Get(Core core, const char* key) {
        CNfParameter* const found = builder.FindParameter(0, core, key);
        if (!found) throw std::runtime_error(std::string("no parameter ") + key);
        return *found;
    }
    // As an operator does it.
    void Set(Core core, const char* key, const std::string& text) {
        Get(core, key).SetValueText(nullptr, text, NF_CLIENT);
        builder.ForceParameterUpdate();
    }

    StGenSettings GetSettings() {
        StGenSettings settings;
        generator.EditSettings([&](const StGenSettings& present) { settings = present; });
        return settings;
    }

    // A tone on the left; full scale is 1.
    void Play(double seconds, double hz = 0, double level = 0) {
        Play(seconds, [=](double time, int channel) {
            return channel == 0 ? level * std::sin(2 * std::numbers::pi * hz * time) : 0;
        });
    }
    void Play(double seconds, const std::function<double(double time, int channel)>& signal) {
        constexpr int kBlock = 1024;
        composite.clear();
        pilot.clear();
        std::vector<int32_t> left(kBlock), right(kBlock), out(4 * kBlock), reference(4 * kBlock);
        const int32_t* const programme[] = {left.data(), right.data()};
        int32_t* const outputs[] = {out.data(), reference.data()};
        for (int64_t end = position_ + std::llround(seconds * kRate); position_ < end;) {
            for (size_t i = 0; i < kBlock; ++i) {
                const double time = static_cast<double>(position_++) / kRate;
                left[i] = static_cast<int32_t>(8388607 * signal(time, 0));
                right[i] = static_cast<int32_t>(8388607 * signal(time, 1));
            }
            const CTrevoParamsNf::Programme& settings = params.GetProgramme();
            const bool isStereo = settings.stereoMode != CTrevoParamsNf::kMono;
            generator.SetInputFlags(isStereo, settings.pilotOn);
            generator.GetRds().SetAutoStereo(isStereo);
            const int count = generator.ProcessBlock(nullptr, programme, outputs, kBlock);
            composite.insert(composite.end(), out.begin(), out.begin() + count);
            pilot.insert(pilot.end(), reference.begin(), reference.begin() + count);
        }
    }

    // Amplitude of a line in the last half second, in percent of full modulation.
    double Line(double hz) const {
        return 100 * std::abs(signals::Line(std::span(composite).last(kCompositeRate / 2), hz, kCompositeRate)) /
               8126464;
    }

    CNfBuilder builder;
    CCorvex_Trevo generator;
    CTrevoParamsNf params{generator};
    CNfVisMeters* meters = nullptr;
    std::vector<int32_t> composite, pilot;

private:
    void EnterCore(int core, const char* key) {
        CNfBuilderContext context = builder.GetContext();
        context.instance = 0;
        context.core = core;
        context.instanceTitle = MakeTitle("Corvex", "CVX");
        context.coreTitle = MakeTitle(key, key);
        builder.SetContext(context);
    }

    int64_t position_ = 0;
};

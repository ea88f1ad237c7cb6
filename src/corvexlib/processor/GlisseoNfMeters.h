#pragma once

#include <array>
#include <atomic>
#include <string>

#include "corvexlib/processor/GlisseoNfCallback.h"
#include "corvexlib/processor/GlisseoNfInit.h"
#include "newframeworklib/vis/NfMeterSource.h"

class CGlisseoNfMeters;

class CGlisseoNfMeters_Callback {
public:
    // True when meters of the owner take the place of the core's.
    virtual bool AddCustomMeters(CGlisseoNfMeters& set, GlisseoMeterPlace place, CNfVisMeters& meters) = 0;
    // On the vis thread: the record of so many blocks ago, and the name of the settings.
    virtual void ReadMeters(CGlisseoNfMeters& set, glisseoMeterDataTag& record, int delayBlocks) = 0;
    virtual std::string GetPresetName() const = 0;

protected:
    ~CGlisseoNfMeters_Callback() = default;
};

// The meters of one core. All that it can have are declared; those of stages that are not in use are not shown, and
// those of stages that are bypassed are grey.
class CGlisseoNfMeters : private CNfMeterSourceCallback {
public:
    CGlisseoNfMeters(const GlisseoNfInit& init, CGlisseoNfMeters_Callback& owner) : init_(init), owner_(owner) {}

    void Init(CNfVisMeters& meters, const CStringAbbr& title);  // declares them
    void SetReadDelay(int blocks) { readDelay_ = blocks; }      // any thread

private:
    struct Scale;
    // What is shown of the record, where it is not shown as it is.
    struct Stage {
        int16_t range = 0;  // hundredths of a dB
        uint16_t background = 0;
    };
    using Layout = std::array<int, 7>;  // all that decides which meters are shown

    CNfMeterSourceDesc& Add(int type, const std::string& name, int group, int id, const CStringAbbr& title = {});
    void AddScale(const char* name, int group, int id, const Scale& scale, const Stage* stage = nullptr);
    void DeclareLevels(const char* name, int group, int scaleId, int firstId, const CStringAbbr& title,
                       const glisseoMeterDataTag::Channels& levels);
    void DeclareStereoEnhancer();
    void DeclareInputAgc();
    void DeclareWideband(int stage, int group);
    void DeclareMultiband();
    void DeclareLimiters();
    void DeclareLoudnessLimiter();
    void DeclareStatus();
    void DeclareGrids();

    void OnMeterRefresh(CNfVisMeters* meters, int phase) override;
    void OnMeterItem(CNfMeterDataItemSource* item) override;
    void OnMeterVisibility(std::vector<CNfMeterVisibility>& list) override;
    void DeriveWords();
    void RefreshTitle();
    bool IsShown(int id) const;
    bool IsGrey(int link) const;

    const GlisseoNfInit& init_;
    CGlisseoNfMeters_Callback& owner_;
    CNfVisMeters* meters_ = nullptr;
    CStringAbbr setTitle_;
    std::atomic<int> readDelay_{1};

    // Of the vis thread.
    glisseoMeterDataTag record_{};
    Stage inputAgc_, multiband_;
    std::array<Stage, kWidebandStages> wideband_;
    std::array<uint16_t, kCoreBands> widths_{}, widthGradients_{};
    Layout layout_{};
    std::string presetName_;
    CStringAbbr title_;
};

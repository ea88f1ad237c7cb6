#pragma once

#include <array>
#include <atomic>
#include <string>

#include "corvexlib/processor/GlisseoNfCallback.h"
#include "corvexlib/processor/GlisseoNfInit.h"
#include "newframeworklib/vis/meters/NfMeterSource.h"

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

// The core's record, and what is shown of it in another form.
struct GlisseoShownMeters {
    struct Stage {
        int16_t range = 0;  // hundredths of a dB
        uint16_t background = 0;
    };
    glisseoMeterDataTag record{};
    Stage inputAgc, multiband;
    std::array<Stage, kWidebandStages> wideband;
    std::array<uint16_t, kCoreBands> widths{}, widthColours{};
};

// The meters of one core. All that it can have are declared; those of stages that are not in use are not shown, and
// those of stages that are bypassed are grey.
class CGlisseoNfMeters : private CNfMeterSourceCallback {
public:
    CGlisseoNfMeters(const GlisseoNfInit& init, CGlisseoNfMeters_Callback& owner) : init_(init), owner_(owner) {}

    void Init(CNfVisMeters& meters, const CStringAbbr& title);  // declares them
    void SetReadDelay(int blocks) { readDelay_ = blocks; }      // any thread

private:
    using Layout = std::array<int, 7>;  // all that decides which meters are shown

    void DeclareGrids();

    void OnMeterRefresh(CNfVisMeters* meters, int phase) override;
    void OnMeterItem(CNfMeterDataItemSource* item) override;
    void OnMeterVisibility(std::vector<CNfMeterVisibility>& list) override;
    void EmptyBars();
    void DeriveWords();
    void RefreshTitle();
    bool IsShown(int group, int i) const;
    bool IsGrey(int link) const;

    const GlisseoNfInit& init_;
    CGlisseoNfMeters_Callback& owner_;
    CNfVisMeters* meters_ = nullptr;
    CStringAbbr setTitle_;
    std::atomic<int> readDelay_{1};

    // Of the vis thread.
    GlisseoShownMeters shown_;
    Layout layout_{};
    std::string presetName_;
    CStringAbbr title_;
};

#pragma once

#include "bassstreaming/BassStreamRecvNf.h"
#include "corvex/input/InputSources.h"

class CCorvexInput;

// The two internet streams: a primary one, and a secondary one that can stand by for it or for the wired inputs.
class CCorvexStreams {
public:
    void Declare(CNfBuilder& tree, int sampleRate, CCorvexInput& input);  // a page for each
    void RequestStop();
    void Stop();

private:
    struct Stream : CStreamOverlay {
        bool ProcessBlock(int32_t* const* programme, int frames) override {
            return block.ProcessBlock(programme, frames);
        }
        CNfParameter* GetSwitch() const override { return block.GetModeParameter(); }
        bool IsSwitchedOn() const override { return block.IsSwitchedOn(); }
        bool IsStandbyMode() const override { return block.IsStandbyMode(); }
        bool IsInTrouble() const override { return block.IsInTrouble(); }
        bool IsPanicking() const override { return block.IsPanicking(); }
        void SetMonitored(bool on) override { block.SetMonitored(on); }
        void GetReady(bool hurry) override { block.GetReady(hurry); }

        bassstreaming::CBassStreamRecvNf block;
    };

    Stream primary_, secondary_;
};

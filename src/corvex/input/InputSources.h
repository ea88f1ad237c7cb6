#pragma once

#include <array>
#include <cstdint>

// How programme reaches the input selection. There are two kinds of sources:
//
// A row is two buffers that hold the current block whether or not anybody wants it: the sound card's inputs, audio over
// IP, a decoded composite. The operator picks one as the main source and one as the backup. To add one, give it a value
// here and a title in CorvexInput.cpp, and put its buffers into the InputRows of each block.
//
// An overlay decides for itself when it plays, and fades itself in over what lies below it. It implements its interface
// and is handed to a Join of CCorvexInput. Senders and streams that fall silent are taken off the air (OverlayGate.h).
// A secondary stream that stands by for the rows is let on only when the silence rule calls it.
// From the top down: network sender, internal playback, primary stream, secondary stream, backup row, main row.

enum InputRow : int32_t { kInput1, kInput2, kSonaplex1, kSonaplex2, kMpxInput1, kMpxInput2, kInputOff, kInputRowCount };

// For each row its left and right buffer; null is silence.
using InputRows = std::array<const int32_t* const*, kInputRowCount>;

class CInputOverlay {
public:
    virtual ~CInputOverlay() = default;

    // The audio thread, every block. Mixes into or replaces left and right; true while it plays.
    virtual bool ProcessBlock(int32_t* const* programme, int frames) = 0;
};

// The further operations of both are called at least once a second, on a timer thread.

class CStreamOverlay : public CInputOverlay {
public:
    virtual bool IsSwitchedOn() const = 0;
    virtual bool IsStandbyMode() const = 0;  // it connects only when told to get ready
    virtual bool IsPlaying() const = 0;
    virtual bool IsInTrouble() const = 0;
    virtual bool IsPanicking() const = 0;
    virtual void SetMonitored(bool on) = 0;  // whether it watches its own health
    virtual void GetReady(bool hurry) = 0;   // repeated for as long as it is wanted
};

class CPlaybackOverlay : public CInputOverlay {
public:
    virtual bool HasFolders() const = 0;
    virtual bool IsEnabled() const = 0;
    // For the silence rule alone: it starts music that stands in, and ends no other.
    virtual void SetEnabled(bool on) = 0;
    virtual bool IsStandIn() const = 0;  // until somebody makes that music the programme
};

// Any of them may be absent.
struct InputOverlays {
    CInputOverlay* network = nullptr;
    CPlaybackOverlay* playback = nullptr;
    CStreamOverlay* primaryStream = nullptr;
    CStreamOverlay* secondaryStream = nullptr;
};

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
// and is handed to a Join of CCorvexInput.
//
// Each source has a meter of the same kind (SourceMeter.h), and one rule decides by these meters what is on the air
// when sources fail (SilenceRule.h).

class CNfParameter;

enum InputRow : int32_t { kInput1, kInput2, kSonaplex1, kSonaplex2, kMpxInput1, kMpxInput2, kInputOff, kInputRowCount };

// For each row its left and right buffer; null is silence.
using InputRows = std::array<const int32_t* const*, kInputRowCount>;

// What lies over what, from the bottom up.
enum InputLayer : int { kRowLayer, kSecondaryStream, kPrimaryStream, kMusic, kNetwork, kInputLayerCount };

class CInputOverlay {
public:
    virtual ~CInputOverlay() = default;

    // The audio thread, every block. Mixes into or replaces left and right; true while it plays.
    virtual bool ProcessBlock(int32_t* const* programme, int frames) = 0;
    virtual bool IsReady() { return false; }  // after it: whether it would sound as soon as it were switched on
};

// The further operations of both are called at least once a second, on a timer thread.

class CStreamOverlay : public CInputOverlay {
public:
    virtual CNfParameter* GetSwitch() const = 0;
    virtual bool IsSwitchedOn() const = 0;   // by its switch
    virtual bool IsStandbyMode() const = 0;  // it connects only when told to get ready
    virtual bool IsInTrouble() const = 0;
    virtual bool IsPanicking() const = 0;
    virtual void SetMonitored(bool on) = 0;  // whether it watches its own health
    virtual void GetReady(bool hurry) = 0;   // repeated for as long as it is wanted
};

class CPlaybackOverlay : public CInputOverlay {
public:
    virtual CNfParameter* GetSwitch() const = 0;
    virtual bool IsEnabled() const = 0;    // on purpose
    virtual void SetStandIn(bool on) = 0;  // its switch is on meanwhile
    virtual void PlayNext() = 0;
};

// Any of them may be absent.
struct InputOverlays {
    CInputOverlay* network = nullptr;
    CPlaybackOverlay* playback = nullptr;
    CStreamOverlay* primaryStream = nullptr;
    CStreamOverlay* secondaryStream = nullptr;
};

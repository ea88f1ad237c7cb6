#pragma once

#include <string>

#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/texts/NfTitle.h"

class CGlInstProcFMCalMPX;

// What the calibration of a composite output can do besides, and no program switches on. The code reads these defaults.

class CGlInstProcFMCalMPX_Callback {
public:
    virtual ~CGlInstProcFMCalMPX_Callback() = default;
    virtual void OnEqualiserChanged(CGlInstProcFMCalMPX&) {}  // its delay is another
    // While the parameters are declared, for those of the owner that stand between them.
    virtual void OnAfterTitle(CGlInstProcFMCalMPX&) {}
    virtual void OnAfterLevel(CGlInstProcFMCalMPX&) {}
};

struct CGlInstProcFMCalMPXIdleSettings {
    CStringAbbr title = MakeTitle("MPX Out");
    std::string keySuffix;
    bool sharedTitle = false;  // the title also heads the calibration options
    CGlInstProcFMCalMPX_Callback* callback = nullptr;
    CNfParameterAutoGrayList grayConditions;  // for every control
    bool checksOverload = true;
    bool hasTestGenerator = true;
    bool isInput = false;  // an input gain in place of the output level
    bool levelAfterHeading = false;
    int bandCount = 4;
    bool titleBreaks = false;  // the title starts a column
    int maxFrequencyRaw = 979;
    int subsonicSweepMs = 60000;
    // Its test mode and sine frequency are shown here too. The tones are then the peer's to make.
    CGlInstProcFMCalMPX* peer = nullptr;
    bool inPlace = true;  // the generator may overwrite the input
};

#include "nfguipages/base/VoDivPageSettings.h"

#include "nfguilib/controls/selector/SelectorParams.h"
#include "nfguipages/base/VoDivWindowParams.h"

namespace nfgui {

void CVoDivPageSettings::Init(const CVoDivWindowParams& window, const platform::Cursor& windowCursor) {
    *this = {};
    touch = window.touchLayout;
    remoteDesktop = window.remoteDesktop;
    singleTapAdjust = window.frontPanel;
    useWorkers = window.waitForPageWorkers;
    minRowHeight = CDPI::Scaled(touch ? 30 : 25);
    if (window.frontPanel) barSpeed = 0.5f;
    if (touch) {
        plainAspect = 4;
        textDivisor = 3;
        textOffset = 10;
        textMinimum = 5;
        toolTips = false;
        cursor = windowCursor;
        cursorHideDelayMs = window.touchSimulation ? 5000 : window.presentation ? 250 : 150;
    }
    if (window.keepCursorShown) cursorHideDelayMs = 0;
}

CVoDivPageSettings CVoDivPageSettings::ForTextPages() const {
    CVoDivPageSettings wide = *this;
    wide.plainAspect = touch ? 6 : 10;
    wide.cellAspect = touch ? 3 : 6;
    return wide;
}

void CVoDivPageSettings::SetupChoiceParams(CSelectorParams& params, bool narrow) const {
    params.gridAllowed = params.listAllowed = true;
    params.highlightDifferent = true;  // the chosen button's caption stands out
    params.minGridAspect = 0.3f;
    params.minGridCell = {CDPI::Scaled(50), CDPI::Scaled(20)};
    params.minMenuWidth = CDPI::Scaled(150);
    params.maxMenuWidth = CDPI::Scaled(400);
    params.mouseSwipe = touch;
    if (touch) SetupTouchChoiceParams(params, narrow);
}

// Everything is large enough for a finger.
void CVoDivPageSettings::SetupTouchChoiceParams(CSelectorParams& params, bool narrow) const {
    params.listAspect = 1.4f;
    params.minGridCell = params.minListCell = {CDPI::Scaled(narrow ? 40 : 50), CDPI::Scaled(30)};
    params.maxGridRows = 16;
    params.allowTallGrid = true;
    params.minRowHeight = CDPI::Scaled(32);
    params.maxRowHeight = CDPI::Scaled(50);
    params.menuScrollBarWidth = 40;
    params.popupCursor = cursor;
    params.tooltipsEnabled = false;
}

}  // namespace nfgui

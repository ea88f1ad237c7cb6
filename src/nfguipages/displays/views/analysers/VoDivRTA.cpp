#include "nfguipages/displays/views/analysers/VoDivRTA.h"

#include "newframeworklib/audio/NfAudioChannel.h"
#include "newframeworklib/vis/NfVis.h"

namespace nfgui {

int CVoDivRTA::GetKind() const {
    return eNfVis_RTA;
}

void CVoDivRTA::Configure(const CNfAudioChannel& channel) {
    const double target = GetSetting("rta_target"), targetRange = GetSetting("rta_target_range");
    const bool isOnASmallPanel = placement_.mono && placement_.rect.height < 100;
    rta_.Configure({.rect = placement_.rect,
                    .margins = isOnASmallPanel ? Insets{} : Insets{2, 7, 6, 7},
                    .monochrome = placement_.mono,
                    .range = GetWholeSetting("rta_range"),
                    .targetLow = static_cast<float>(target - targetRange / 2),
                    .targetHigh = static_cast<float>(target + targetRange / 2),
                    .resolution = GetWholeSetting("rta_resolution"),
                    .sampleRate = channel.GetRate(),
                    .averages = GetWholeSetting("rta_averages")});
}

void CVoDivRTA::PaintSignal(CBitmapDC& bitmap) {
    rta_.Paint(bitmap);
    const Point corner = rta_.GetPlot().Origin() + Point{CDPI::Scaled(5), CDPI::Scaled(2)};
    DrawTitle(bitmap, corner, 0xFFF8A0);
}

}  // namespace nfgui

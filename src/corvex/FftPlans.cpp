#include "corvex/FftPlans.h"

#include <string>
#include <vector>

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "platform/files/File.h"
#include "platform/signal/RealFft.h"

namespace {

// The number rises when plans are measured in a better way.
std::string GetPlansPath() {
    return platform::NativePath(GetAppDataFolder("Corvex") + "fft2.plans");
}

}  // namespace

bool LoadFftPlans() {
    return platform::CRealFft::LoadMeasuredPlans(GetPlansPath().c_str());
}

// A file that was cut short does not load, and is measured again.
bool MeasureFftPlansOnce() {
    if (LoadFftPlans()) return true;
    // Blocks of the rate conversions between 38.4 kHz and the sound cards' rates, and the powers of two.
    std::vector<int> lengths = {4704, 5120, 9408, 10240, 18816, 20480};
    for (int length = 2; length <= 65536; length *= 2) lengths.push_back(length);
    return platform::CRealFft::MeasureAndSavePlans(GetPlansPath().c_str(), lengths);
}

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "platform/system/Process.h"
#include "progress/ProgressPrograms.h"

int main() {
    progress::CProgressProgram(StripFirstOption(JoinCommandLine(platform::CurrentArguments()))).RunShimview();
    return 0;
}

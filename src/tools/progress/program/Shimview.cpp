#include "progress/ProgressPrograms.h"
#include "scriptoptions/ScriptOptions.h"

int main() {
    progress::CProgressProgram(scriptoptions::GetScriptOptions()).RunShimview();
    return 0;
}

// Stands in for an uploaded engine, which the sanitizers would make larger than an upload may be.

#include <fstream>
#include <string>

#include "nfcommonlib/system/files/FileVersion.h"

CORVEX_VERSION_NOTE("FileVersion=4.0\0ProductVersion=4.0\0FileDescription=Test Host");

// run identify=FILE
int main(int count, char** arguments) {
    const std::string option = arguments[count - 1];
    std::ofstream(option.substr(option.find('=') + 1)) << "Test Host x64";
}

#include "nfprocbase/start/PipelineDevice.h"

#include "nfcommonlib/text/StringHelpers.h"

std::string FormatGuidText(const PipelineInterfaceClass& interfaceClass) {
    std::string text =
        FormatString("%08x-%04x-%04x-", interfaceClass.data1, interfaceClass.data2, interfaceClass.data3);
    for (size_t i = 0; i < interfaceClass.data4.size(); ++i) {
        AppendFormat(text, i == 2 ? "-%02x" : "%02x", interfaceClass.data4[i]);
    }
    return text;
}

platform::CExclusiveDevice OpenPipelineDevice(const PipelineInterfaceClass& interfaceClass) {
    return platform::CExclusiveDevice("/dev/glisseo-pipeline/" + FormatGuidText(interfaceClass));
}

#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguipages/base/GuiRelay.h"
#include "nftcp/protocol/files/NfTcpFile.h"

namespace nfgui {

// Whether the file can be read and has a size within these limits; else the reason, for the operator.
[[nodiscard]] bool CheckFileToSend(const std::string& path, uint64_t leastBytes, uint64_t mostBytes,
                                   std::string& reason);

// "Uploading: 12/80 kB", once for each verb.
CStringAbbr MakeProgressTitle(std::initializer_list<const char*> verbs, size_t doneBytes, size_t totalBytes);

// Sends files of this computer to the engine, and tells on the GUI thread how far they are, also in words. It may be
// deleted while a file is under way, which then goes on unwatched.
class CFileUpload {
public:
    using Handler = std::function<void(NfTcpFileStatus status, const CStringAbbr& text)>;

    CFileUpload(CNfTcpClientInterface& link, Handler handler);
    ~CFileUpload();

    [[nodiscard]] bool Start(const std::string& path, int32_t kind, std::string& reason);

private:
    class CSwitchboard;

    CNfTcpClientInterface& link_;
    const Handler handler_;
    CGuiRelay relay_;
    const int32_t ticket_;
};

}  // namespace nfgui

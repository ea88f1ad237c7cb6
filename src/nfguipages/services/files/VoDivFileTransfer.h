#pragma once

#include <memory>
#include <string>

#include "nfguilib/messages/Watched.h"
#include "nfguipages/base/GuiWatch.h"

namespace nfgui {

class CVoDivFileTransferCallback;

// The button that fetches a file from a block of the engine, or sends it one. It takes one file for each press, and
// never gives the engine a file that it asks for by itself.
class CVoDivFileTransfer : public CWatchable {
public:
    CVoDivFileTransfer(CNfFileTransfer& service, CVoDivFileTransferCallback& files, const CNfParameter& placeholder,
                       int windowNumber);
    ~CVoDivFileTransfer();

    CNfParameter* GetParameter() const { return button_.get(); }
    std::string GetClientName() const;  // under which answers come: "gui2_cfg"

private:
    void Register(int windowNumber);
    void Upload();
    void Download();
    void DeliverFile(const CNfFileTransferJob& job);

    CNfFileTransfer& service_;
    CVoDivFileTransferCallback& files_;
    const std::string id_;  // of the engine's block
    const CNfFileTransferDescriptor request_;
    const std::unique_ptr<CNfParameter> button_;
    CGuiParameterWatch watch_;
    std::unique_ptr<CGuiFileWatch> answers_;
    int awaitedFiles_ = 0;
};

}  // namespace nfgui

#pragma once

#include <string>

#include "nfguipages/base/VoDivFileTransferCallback.h"

class CNfCoreDescriptor;

namespace nfgui {

class CWindowContext;

// What a main window reads and writes on this computer. Names and folders that the engine sends are never trusted.
class CGuiFiles : public CVoDivFileTransferCallback {
public:
    explicit CGuiFiles(CWindowContext& context) : context_(context) {}

    bool OnFileToSend(const CNfFileTransferDescriptor& request, CNfFileTransferJob& job) override;
    void OnFileReceived(const CNfFileTransferDescriptor& request, const CNfFileTransferJob& job) override;

    void KeepLocalPresetCopy(CNfCoreDescriptor& core, const std::string& presetName) const;
    void ExportGuiSettings(std::string folder) const;  // an engine on another computer does not choose the folder
    void OpenMenuTree() const;                         // all pages and items as a table, in the desktop's viewer

private:
    std::string GetPrivateFolder() const;

    CWindowContext& context_;
};

}  // namespace nfgui

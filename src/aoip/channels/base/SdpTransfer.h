#pragma once

#include <functional>

#include "aoip/channels/base/ChannelPage.h"
#include "newframeworklib/holdings/NfFileTransfer.h"

namespace aoip {

// The button with which a remote GUI hands over the SDP file of a channel.
class CSxSdpButton : public CNfFileTransfer_Client {
public:
    void Detach();  // while the tree is still there

protected:
    void Declare(const CChannelPage& page, std::string name, int direction, const char* titles);

private:
    void GetClientName(std::string& name) override { name = name_; }

    std::string name_;
    CNfFileTransfer* service_ = nullptr;
};

class CSxSDP_RecvNf final : public CSxSdpButton {
public:
    // It gets the description behind a first line that names the file.
    void Init(const CChannelPage& page, const std::string& name, std::function<void(const std::string&)> onUpload);

private:
    void DeliverFile(const std::string& name, CNfFileTransferJob& job) override;

    std::function<void(const std::string&)> onUpload_;
};

class CSxSDP_SendNf final : public CSxSdpButton {
public:
    struct File {
        std::string name, text;
    };
    void Init(const CChannelPage& page, const std::string& name, std::function<File()> write);

private:
    bool ProvideFile(CNfFileTransferJob& job) override;

    std::function<File()> write_;
};

}  // namespace aoip

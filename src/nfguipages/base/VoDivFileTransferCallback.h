#pragma once

struct CNfFileTransferDescriptor;
struct CNfFileTransferJob;

namespace nfgui {

// This computer's end of a file transfer. Both ask the operator in a modal dialog, during which the caller may be
// deleted. GUI thread only.
class CVoDivFileTransferCallback {
public:
    virtual ~CVoDivFileTransferCallback() = default;

    // Fills in the job's name and data; false when no file was chosen or it could not be read.
    virtual bool OnFileToSend(const CNfFileTransferDescriptor& request, CNfFileTransferJob& job) = 0;
    virtual void OnFileReceived(const CNfFileTransferDescriptor& request, const CNfFileTransferJob& job) = 0;
};

}  // namespace nfgui

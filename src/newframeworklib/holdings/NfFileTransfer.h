#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/threads/RWLock.h"

class CNfParameter;

// What a button of the remote GUI offers: to fetch a file from a block of the engine, or to send it one.
struct CNfFileTransferDescriptor {
    enum Direction : int { Download = 0, Upload = 256 };

    int direction = Download;
    CNfTitle title;
    std::vector<std::string> filters;  // "ZIP file;*.zip"
    std::string extension;
    int kb = 0;  // largest upload in KiB, 0: any
    int binary = 0;
};

struct CNfFileTransferJob {
    std::string id;  // name of the client that was asked
    std::string fileName;
    std::string action = "save";  // "open" lets the GUI open the file
    std::string extra;
    std::vector<uint8_t> data;
};

// Offers or takes files under a name. Called on the receive thread of a connection, where it may take seconds; it must
// not call the service from there.
class CNfFileTransfer_Client {
public:
    virtual ~CNfFileTransfer_Client() = default;

    virtual void GetClientName(std::string& name) = 0;
    virtual void DeliverFile(const std::string& /*name*/, CNfFileTransferJob&) {}
    virtual bool ProvideFile(CNfFileTransferJob&) { return false; }  // fills in file name and data
};

// Brings files to named clients: those of this tree, else those at the other end of the remote link.
class CNfFileTransfer {
public:
    virtual ~CNfFileTransfer() = default;

    // Enters a block of the engine, and makes the parameter that its clients show as a button. The caller adds that to
    // the builder; access levels that may not change it cannot use the transfer.
    std::unique_ptr<CNfParameter> CreateRequestParameter(CNfFileTransfer_Client* client,
                                                         const CNfFileTransferDescriptor& descriptor);
    static std::string GetRequestKey(const std::string& clientName);

    // For the buttons of a GUI; false when the name is taken.
    [[nodiscard]] bool AddClient(CNfFileTransfer_Client* client);
    void RemoveClient(CNfFileTransfer_Client* client);  // returns when none of its operations runs

    // False when nobody took it. The file that was asked for goes to the requester's DeliverFile, with the answer name
    // or, when that is empty, with the requester's own.
    bool SendFile(const std::string& name, CNfFileTransferJob& job);
    bool RequestFile(const std::string& name, CNfFileTransferJob& job, CNfFileTransfer_Client* requester,
                     const std::string& answerName);

    // The same on behalf of a peer, who gets no more than the descriptors offer; refusals are logged. A tree that
    // mirrors an engine takes files for clients without a descriptor too: the answers to its buttons.
    void ServePeerRequest(CNfFileTransferJob& job, CNfFileTransfer_Client& requester, const std::string& answerName);
    void AcceptPeerFile(const std::string& name, CNfFileTransferJob& job, bool isMirror);

    virtual bool Init() { return false; }
    virtual void Shutdown() {}
    virtual bool SendRequestToPeer(const std::string& /*name*/, CNfFileTransferJob&, const std::string& /*answer*/) {
        return false;
    }
    virtual bool SendFileToPeer(const std::string& /*name*/, CNfFileTransferJob&) { return false; }

private:
    struct Entry {
        std::string name;
        CNfFileTransfer_Client* client = nullptr;
        std::optional<CNfFileTransferDescriptor> descriptor;
    };
    // Under the lock.
    const Entry* Find(const std::string& name) const;
    const Entry* Find(const std::string& name, int direction) const;

    CRWLock lock_{"CNfFileTransfer::rwClients"};  // held for reading while a client runs
    std::vector<Entry> entries_;
};

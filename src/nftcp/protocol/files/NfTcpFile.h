#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "nftcp/protocol/NfTcpLink.h"

// Files travel inside the link, in either direction: a header, then blocks, each of which is acknowledged before the
// next one leaves, so that a large file never holds up the parameters. A CRC-32 covers the whole.

class CNfTcpFile_Callback;

struct CNfTcpFileHeader {
    int32_t kind = 0;  // a marker by which its receiver knows it
    int32_t userValue1 = 0, userValue2 = 0;
    std::string description;
    int32_t id = 0;  // given by the sender
};

struct CNfTcpOutgoingFile : CNfTcpFileHeader {
    enum class Source { Disk, Memory };

    Source source = Source::Memory;
    std::string path;
    std::vector<uint8_t> data;
    CNfTcpFile_Callback* callback = nullptr;  // hears of its progress; must outlive the transfer or the link
    int bytesSent = 0;
};

struct CNfTcpIncomingFile : CNfTcpFileHeader {
    int32_t totalBytes = 0;  // as announced
    uint32_t crc = 0;
    std::string secondText;
    std::vector<uint8_t> data;  // what has arrived; a callback may take it once it is complete
    CNfTcpClientInterface* link = nullptr;
};

enum class NfTcpFileStatus { Failed, Complete, InProgress };

// A user of file transfers. Called on the receive thread of the link; true claims the file.
class CNfTcpFile_Callback {
public:
    virtual ~CNfTcpFile_Callback() = default;

    // At its header. A file that nobody wants, by its kind and size, is refused, and that ends the link.
    virtual bool WantsFile(const CNfTcpIncomingFile&) { return false; }
    virtual bool OnFileReceived(CNfTcpIncomingFile&, NfTcpFileStatus) { return false; }  // Failed: a wrong CRC
    virtual bool OnSendProgress(const CNfTcpOutgoingFile&, NfTcpFileStatus) { return false; }
};

// Who may claim the files that arrive, in the order of joining.
class CNfTcpFileCallbackManager {
public:
    void AddCallback(CNfTcpFile_Callback* callback) { callbacks_.Add(callback); }
    void RemoveCallback(CNfTcpFile_Callback* callback) { callbacks_.Remove(callback); }  // waits while it runs

    bool IsWanted(const CNfTcpIncomingFile& file);
    void NotifyReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status);

private:
    CRWLock lock_{"CNfTcpFileCallbackManager::mutexFileCallbackList"};
    CNfListenerList<CNfTcpFile_Callback> callbacks_{lock_};
};

// What sender and receiver share.
class CNfTcpFile {
protected:
    enum Tag : int {
        kKindTag = 1,
        kSizeTag = 2,  // of the file in a header, of the block in a block
        kIdTag = 3,
        kUserValue1Tag = 4,
        kUserValue2Tag = 5,
        kDescriptionTag = 6,
        kSecondTextTag = 7,
        kCrcTag = 8,
        kOffsetTag = 9,
        kReceivedTag = 200,
        kBlockTag = 240,
    };
    struct Ack {
        int32_t id = 0;
        int32_t bytesReceived = 0;
    };
    static constexpr int32_t kRefused = -1;     // in place of the bytes received
    static constexpr size_t kMaxTransfers = 8;  // under way in one direction of a link

    static SimpleComm::CPackage BuildAck(Ack ack);
    static std::optional<Ack> ParseAck(const SimpleComm::CPackage& package);
    static uint32_t CrcOf(std::span<const uint8_t> data);
};

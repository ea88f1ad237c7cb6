#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>

#include "newframeworklib/params/NfListenerList.h"
#include "nfcommonlib/net/packages/Package.h"
#include "nfcommonlib/threads/RWLock.h"

class CNfTcpClientInterface;
class CNfTcpFile_Callback;
class CSerialize;
struct CNfTcpOutgoingFile;
namespace SimpleComm {
class CClientThread;
}

// Takes packages from a link, on its receive thread.
class CNfTcpPackageHandler {
public:
    virtual ~CNfTcpPackageHandler() = default;

    // True when nobody else is to see the package. Setting the error flag ends the link.
    virtual bool HandlePackage(CNfTcpClientInterface& link, const SimpleComm::CPackage& package, bool& error,
                               std::string& errorText) = 0;
    // The link has ended. A handler that kept it for another thread must be done with it when this returns.
    virtual void OnLinkClosed(CNfTcpClientInterface&) {}
};

// Either end of the remote-control link, as the classes that both ends share see it. Any thread but an audio thread may
// call it; nothing here waits for the peer.
class CNfTcpClientInterface {
public:
    virtual ~CNfTcpClientInterface() = default;

    virtual bool SendFile(CNfTcpOutgoingFile file, std::string& error) = 0;
    // False when the link is being ended, which the caller need not see to.
    virtual bool SendPackage(SimpleComm::CPackage package) = 0;
    virtual int GetLinkRate() const = 0;  // bytes per second; 0 until it has been measured
    virtual void AddPackageHandler(CNfTcpPackageHandler* handler) = 0;
    virtual void RemovePackageHandler(CNfTcpPackageHandler* handler) = 0;  // waits while it handles a package
    virtual void AddFileCallback(CNfTcpFile_Callback* callback) = 0;
    virtual void RemoveFileCallback(CNfTcpFile_Callback* callback) = 0;
    virtual int GetRoundTripMs() const = 0;
    virtual int GetAccessLevel() const = 0;  // of the client; 0 is the administrator
};

// The handlers of one link, in the order in which they are offered a package.
class CNfTcpPackageHandlerList {
public:
    enum class Result { Passed, Consumed, Failed };

    void Add(CNfTcpPackageHandler* handler) { handlers_.Add(handler); }
    void Remove(CNfTcpPackageHandler* handler) { handlers_.Remove(handler); }
    [[nodiscard]] Result Offer(CNfTcpClientInterface& link, const SimpleComm::CPackage& package,
                               std::string& errorText);
    void NotifyClosed(CNfTcpClientInterface& link);

private:
    CRWLock lock_{"CNfTcpSrvConn::mutexPackageHandlers"};
    CNfListenerList<CNfTcpPackageHandler> handlers_{lock_};
};

// More waits to be sent than a peer that keeps up ever leaves.
bool NfTcpIsFlooded(const SimpleComm::CClientThread& connection);

// A package of 32-bit numbers with the rest of its payload after them.
SimpleComm::CPackage NfTcpPackage(int type, std::initializer_list<uint32_t> numbers,
                                  std::span<const uint8_t> rest = {});
SimpleComm::CPackage NfTcpPackage(int type, const CSerialize& run);

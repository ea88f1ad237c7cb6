#include "nftcp/protocol/NfTcpLink.h"

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/net/packages/ClientThread.h"

using SimpleComm::CPackage;

CNfTcpPackageHandlerList::Result CNfTcpPackageHandlerList::Offer(CNfTcpClientInterface& link, const CPackage& package,
                                                                 std::string& errorText) {
    bool isConsumed = false, hasFailed = false;
    handlers_.ForEach([&](CNfTcpPackageHandler* handler) {
        if (!isConsumed && !hasFailed) isConsumed = handler->HandlePackage(link, package, hasFailed, errorText);
    });
    return hasFailed ? Result::Failed : isConsumed ? Result::Consumed : Result::Passed;
}

void CNfTcpPackageHandlerList::NotifyClosed(CNfTcpClientInterface& link) {
    handlers_.ForEach([&link](CNfTcpPackageHandler* handler) { handler->OnLinkClosed(link); });
}

bool NfTcpIsFlooded(const SimpleComm::CClientThread& connection) {
    constexpr uint32_t kMaxQueuedBytes = 8 << 20;
    constexpr int kMaxQueuedPackages = 32768;  // the smallest one takes a kilobyte of memory
    return connection.GetQueuedBytes() > kMaxQueuedBytes || connection.GetQueuedPackages() > kMaxQueuedPackages;
}

CPackage NfTcpPackage(int type, std::initializer_list<uint32_t> numbers, std::span<const uint8_t> rest) {
    CPackage package(type, static_cast<int>(numbers.size() * sizeof(uint32_t) + rest.size()));
    for (const uint32_t number : numbers) package.AppendU32(number);
    package.Append(rest);
    return package;
}

CPackage NfTcpPackage(int type, const CSerialize& run) {
    return {type, run.GetWritten()};
}

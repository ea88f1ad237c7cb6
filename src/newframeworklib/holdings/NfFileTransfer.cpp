#include "newframeworklib/holdings/NfFileTransfer.h"

#include <algorithm>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

std::string NameOf(CNfFileTransfer_Client& client) {
    std::string name;
    client.GetClientName(name);
    return name;
}

std::string OptionTextOf(const std::string& name, const CNfFileTransferDescriptor& descriptor) {
    std::string filters;
    for (const std::string& filter : descriptor.filters) filters += (filters.empty() ? "" : "|") + filter;
    return FormatString(R"(id="%s" dir=%s dx="%s" kb=%i bi=%i wc="%s")", name.c_str(),
                        descriptor.direction == CNfFileTransferDescriptor::Upload ? "up" : "dn",
                        descriptor.extension.c_str(), descriptor.kb, descriptor.binary, filters.c_str());
}

// A name that stays inside whatever folder it is put into.
std::string PlainFileName(const std::string& path) {
    const std::string name = MakeSafeFileName(GetFileNamePart(path));
    return name.find_first_not_of('.') == std::string::npos ? std::string() : name;
}

void LogRefusal(const char* what, const std::string& name) {
    NfLog(kLogWarning, "File transfer: %s \"%.80s\" refused", what, MakeSafeFileName(name).c_str());
}

}  // namespace

std::string CNfFileTransfer::GetRequestKey(const std::string& clientName) {
    return "placeholder_filetransfer_request_" + clientName;
}

std::unique_ptr<CNfParameter> CNfFileTransfer::CreateRequestParameter(CNfFileTransfer_Client* client,
                                                                      const CNfFileTransferDescriptor& descriptor) {
    const std::string name = NameOf(*client);
    {
        const CGrabRWLock guard(lock_, false, "CreateRequestParameter");
        entries_.push_back({name, client, descriptor});
    }
    auto parameter = std::make_unique<CNfParameter>(nullptr);
    parameter->InitAsLabel(GetRequestKey(name).c_str());
    parameter->title = descriptor.title;
    parameter->optionText = OptionTextOf(name, descriptor);
    return parameter;
}

bool CNfFileTransfer::AddClient(CNfFileTransfer_Client* client) {
    const std::string name = NameOf(*client);
    const CGrabRWLock guard(lock_, false, "AddClient");
    if (Find(name)) return false;
    entries_.push_back({name, client, std::nullopt});
    return true;
}

void CNfFileTransfer::RemoveClient(CNfFileTransfer_Client* client) {
    const CGrabRWLock guard(lock_, false, "RemoveClient");
    std::erase_if(entries_, [client](const Entry& entry) { return entry.client == client; });
}

const CNfFileTransfer::Entry* CNfFileTransfer::Find(const std::string& name) const {
    const auto found = std::ranges::find(entries_, name, &Entry::name);
    return found != entries_.end() ? &*found : nullptr;
}

const CNfFileTransfer::Entry* CNfFileTransfer::Find(const std::string& name, int direction) const {
    const auto found = std::ranges::find_if(entries_, [&](const Entry& entry) {
        return entry.name == name && entry.descriptor && entry.descriptor->direction == direction;
    });
    return found != entries_.end() ? &*found : nullptr;
}

bool CNfFileTransfer::SendFile(const std::string& name, CNfFileTransferJob& job) {
    {
        const CGrabRWLock guard(lock_, true, "SendFile");
        if (const Entry* const entry = Find(name)) {
            entry->client->DeliverFile(name, job);
            return true;
        }
    }
    return SendFileToPeer(name, job);
}

bool CNfFileTransfer::RequestFile(const std::string& name, CNfFileTransferJob& job, CNfFileTransfer_Client* requester,
                                  const std::string& answerName) {
    const std::string answer = answerName.empty() ? NameOf(*requester) : answerName;
    job.id = name;
    {
        const CGrabRWLock guard(lock_, true, "RequestFile");
        if (const Entry* const entry = Find(name)) {
            if (!entry->client->ProvideFile(job)) return false;
            requester->DeliverFile(answer, job);
            return true;
        }
    }
    return SendRequestToPeer(name, job, answer);
}

void CNfFileTransfer::ServePeerRequest(CNfFileTransferJob& job, CNfFileTransfer_Client& requester,
                                       const std::string& answerName) {
    job.fileName = PlainFileName(job.fileName);
    const CGrabRWLock guard(lock_, true, "ServePeerRequest");
    const Entry* const entry = Find(job.id, CNfFileTransferDescriptor::Download);
    if (!entry) {
        LogRefusal("request to", job.id);
    } else if (entry->client->ProvideFile(job)) {
        requester.DeliverFile(answerName, job);
    }
}

void CNfFileTransfer::AcceptPeerFile(const std::string& name, CNfFileTransferJob& job, bool isMirror) {
    job.fileName = PlainFileName(job.fileName);
    const CGrabRWLock guard(lock_, true, "AcceptPeerFile");
    const Entry* const entry = isMirror ? Find(name) : Find(name, CNfFileTransferDescriptor::Upload);
    const int limitKb = entry && entry->descriptor ? entry->descriptor->kb : 0;
    if (!entry || (limitKb > 0 && job.data.size() > static_cast<size_t>(limitKb) * 1024)) {
        LogRefusal("file for", name);
        return;
    }
    entry->client->DeliverFile(name, job);
}

#include "nfguipages/services/files/FileUpload.h"

#include <map>
#include <mutex>

#include "newframeworklib/texts/NfTitle.h"
#include "platform/files/File.h"

namespace nfgui {
namespace {

constexpr uint64_t kAbsurdBytes = uint64_t{1} << 32;

const char* FindObjection(const std::string& path, uint64_t leastBytes, uint64_t mostBytes) {
    if (!platform::FileExists(path)) return "Specified file does not exist";
    platform::CFile file;
    if (!file.Open(path, platform::CFile::Mode::Read)) return "Couldn't open file";
    const uint64_t size = file.GetSize();
    if (size < leastBytes) return "File has no data";
    if (size >= kAbsurdBytes) return "File WAY too large";
    return size > mostBytes ? "File too large" : "";
}

CStringAbbr Describe(const CNfTcpOutgoingFile& file, NfTcpFileStatus status) {
    if (status == NfTcpFileStatus::Complete) return MakeTitle("Upload Successful|Success");
    if (status == NfTcpFileStatus::Failed) return MakeTitle("Upload Failed|Failed");
    return MakeProgressTitle({"Uploading", "Upload", "Up"}, file.bytesSent, file.data.size());
}

}  // namespace

bool CheckFileToSend(const std::string& path, uint64_t leastBytes, uint64_t mostBytes, std::string& reason) {
    reason = FindObjection(path, leastBytes, mostBytes);
    return reason.empty();
}

CStringAbbr MakeProgressTitle(std::initializer_list<const char*> verbs, size_t doneBytes, size_t totalBytes) {
    CStringAbbr title;
    for (const char* const verb : verbs) title.sprintf_add("%s: %zu/%zu kB", verb, doneBytes / 1024, totalBytes / 1024);
    return title;
}

// The link keeps a file's callback until the file has left, but one of its windows may close earlier. So all files
// report to this one object, which knows the uploads that still exist by the ticket in the file's first user value.
class CFileUpload::CSwitchboard final : public CNfTcpFile_Callback {
public:
    static CSwitchboard& Get() {
        static CSwitchboard switchboard;
        return switchboard;
    }

    int32_t Join(CFileUpload& upload) {
        const std::scoped_lock lock(mutex_);
        uploads_[++lastTicket_] = &upload;
        return lastTicket_;
    }

    void Leave(int32_t ticket) {
        const std::scoped_lock lock(mutex_);
        uploads_.erase(ticket);
    }

    bool OnSendProgress(const CNfTcpOutgoingFile& file, NfTcpFileStatus status) override {
        const std::scoped_lock lock(mutex_);
        const auto found = uploads_.find(file.userValue1);
        if (found == uploads_.end()) return false;
        CFileUpload* const upload = found->second;
        upload->relay_.PostTask([upload, status, text = Describe(file, status)] { upload->handler_(status, text); });
        return true;
    }

private:
    std::mutex mutex_;
    std::map<int32_t, CFileUpload*> uploads_;
    int32_t lastTicket_ = 0;
};

CFileUpload::CFileUpload(CNfTcpClientInterface& link, Handler handler)
    : link_(link), handler_(std::move(handler)), ticket_(CSwitchboard::Get().Join(*this)) {}

CFileUpload::~CFileUpload() {
    CSwitchboard::Get().Leave(ticket_);
}

bool CFileUpload::Start(const std::string& path, int32_t kind, std::string& reason) {
    CNfTcpOutgoingFile file;
    file.kind = kind;
    file.userValue1 = ticket_;
    file.source = CNfTcpOutgoingFile::Source::Disk;
    file.path = path;
    file.callback = &CSwitchboard::Get();
    return link_.SendFile(std::move(file), reason);
}

}  // namespace nfgui

#include "nfprocbase/backup/NfPbRemoteBackup.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nftcp/protocol/NfTcpBackupRequest.h"
#include "nftcp/server/NfTcpServer.h"

namespace {

constexpr size_t kMaxWaitingJobs = 4;
constexpr int kFreezeLimitMs = 120000;  // a slow medium may take that long
constexpr uint32_t kFrontPanelSettingsMs = 5000, kFrontPanelReloadMs = 1000, kRestartDelayMs = 1000, kIdleMs = 1000;

enum Command : int { kSave, kRestore };
constexpr CNfFlagSet kNotKept = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset;

// A remote GUI shows buttons of its own in place of the first three.
constexpr NfRow kRows[] = {
    {.key = "placeholder_remote_backup_0",
     .title = "Backup (Save) Configuration Zip|Backup Config",
     .control = nfcommand,
     .type = nfnodata,
     .id = kSave},
    {.key = "placeholder_remote_backup_1",
     .title = "Restore (Load) Configuration Zip|Restore Config",
     .control = nfcommand,
     .type = nfnodata,
     .id = kRestore},
    NfLabel("placeholder_remote_backup_2", ""),
    {.key = "backup_pass_phrase",
     .title = "Password Backup Pass Phrase|Pass Phrase",
     .control = nfedit,
     .type = nfstring,
     .set = kNotKept | NfFlag::WebHidden | NfFlag::BreakBefore,
     .editStyle = kNfEditPassword},
    {.key = "restore_ip_config", .title = "Restore IP Configuration|Restore IP", .control = nftoggle, .set = kNotKept},
};

void SendRestoreResult(CNfTcpClientInterface& link, bool isAccepted, const std::string& text) {
    link.SendPackage(EncodeBackupRequest({NfTcpBackup::kRestoreResult, isAccepted, text}));
}

}  // namespace

CStringAbbr GetRestoreTitle(const CNfPbBackupStore::Outcome& outcome) {
    if (outcome.text.empty()) return MakeTitle("Applying Configuration|Applying");
    CStringAbbr title;
    title = outcome.text;  // which holds texts of the backup
    title.SearchReplace("%", "%%");
    return title;
}

CNfPbRemoteBackup::CNfPbRemoteBackup(const CNfPbProcess& process, CNfTcpServer& server, const CNfPbUpkeepCalls& calls)
    : server_(server), calls_(calls), store_(process, calls) {
    store_.sources.getFrontPanelSettings = [this] {
        std::vector<std::string> texts;
        return server_.GetFrontPanelSettings(kFrontPanelSettingsMs, texts) ? texts : std::vector<std::string>();
    };
}

void CNfPbRemoteBackup::Init(CNfBuilder& tree) {
    CNfTableDeclarer(tree, this)
        .BeforeAdd([](CNfParameter& parameter, const NfRow& row, int) {
            parameter.userMask = 0;
            if (row.id != kRestore) return;
            parameter.confirmMode = kNfConfirmAlways;
            parameter.confirmText = "All settings are replaced.\nAudio stops for a moment.";
        })
        .Declare(kRows);
    status_ = tree.FindParameterInCurrentCore("placeholder_remote_backup_2");
    passPhrase_ = tree.FindParameterInCurrentCore("backup_pass_phrase");
    restoresIpConfig_ = tree.FindParameterInCurrentCore("restore_ip_config");
    server_.AddPackageHandler(this);
    server_.AddCallback(this);
    thread_.SetFreezeLimits(kFreezeLimitMs, kFreezeLimitMs);
    thread_.Start();
}

void CNfPbRemoteBackup::Stop() {
    thread_.Stop();
    server_.RemoveCallback(this);
}

void CNfPbRemoteBackup::ShowStatus(const std::string& text) {
    status_->SetTitle(this, MakeTitle(text.c_str()));
}

// --- The backup's thread ---------------------------------------------------------------------------------------------

bool CNfPbRemoteBackup::Post(std::function<void()> job) {
    const CGrabSimpleMutex guard(&lock_, "Post");
    if (jobs_.size() == kMaxWaitingJobs) return false;
    jobs_.push_back(std::move(job));
    thread_.Wake();
    return true;
}

std::function<void()> CNfPbRemoteBackup::TakeJob() {
    const CGrabSimpleMutex guard(&lock_, "TakeJob");
    if (jobs_.empty()) return {};
    std::function<void()> job = std::move(jobs_.front());
    jobs_.pop_front();
    return job;
}

void CNfPbRemoteBackup::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(kIdleMs)) {
        const std::function<void()> job = TakeJob();
        if (!job) continue;
        RunGuarded(job);
        thread.Wake();  // there may be more
    }
}

std::optional<std::string> CNfPbRemoteBackup::CreateBackup() {
    return store_.CreateBackup("", passPhrase_->GetValueText());
}

void CNfPbRemoteBackup::Restore(std::string_view archive,
                                const std::function<void(const CNfPbBackupStore::Outcome&)>& tell) {
    const auto outcome = store_.ReadBackup(archive, {.passPhrase = passPhrase_->GetValueText()});
    status_->SetTitle(this, GetRestoreTitle(outcome));
    if (tell) tell(outcome);
    if (!outcome.isGood) return;
    (void)server_.ReloadFrontPanel(kFrontPanelReloadMs);  // there may be none
    thread_.WaitForStop(kRestartDelayMs);                 // the answer is on its way
    if (restoresIpConfig_->GetValue() != 0 && applyIpConfig) applyIpConfig(outcome.ipConfig);
    calls_.restart();
}

void CNfPbRemoteBackup::SendBackup(int ticket) {
    const std::optional<std::string> archive = CreateBackup();
    Answer(ticket, [&](CNfTcpClientInterface& link) {
        CNfTcpOutgoingFile file;
        file.kind = NfTcpBackup::kFileKind;
        if (archive) file.data.assign(archive->begin(), archive->end());
        std::string error;
        if (!archive || !link.SendFile(std::move(file), error)) {
            link.SendPackage(EncodeBackupRequest({NfTcpBackup::kBackupFailed}));
        }
    });
}

// --- Requests --------------------------------------------------------------------------------------------------------

void CNfPbRemoteBackup::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || kind != NfKind::Command || parameter->controlType != nfcommand) return;
    const std::function<void()>& job = parameter->callbackId == kSave ? onSaveToMedium : onRestoreFromMedium;
    if (job) {
        Post(job);
    } else {
        ShowStatus("No Media");
    }
}

// The link itself lets only administrators' packages of this type through.
bool CNfPbRemoteBackup::HandlePackage(CNfTcpClientInterface& link, const SimpleComm::CPackage& package, bool&,
                                      std::string&) {
    if (package.type != eNfTcp_Backup) return false;
    CNfTcpBackupRequest request;
    DecodeBackupRequest(package.GetPayload(), request);
    if (request.command != CNfTcpBackupRequest::kStartBackup) return true;
    link.SendPackage(EncodeBackupRequest({NfTcpBackup::kPreparing}));
    const int ticket = Remember(link);
    if (!Post([this, ticket] { SendBackup(ticket); })) {
        Answer(ticket,
               [](CNfTcpClientInterface& to) { to.SendPackage(EncodeBackupRequest({NfTcpBackup::kBackupFailed})); });
    }
    return true;
}

bool CNfPbRemoteBackup::WantsFile(const CNfTcpIncomingFile& file) {
    if (file.kind != NfTcpBackup::kFileKind) return false;
    const bool isAdministrator = file.link->GetAccessLevel() == 0;
    if (!isAdministrator) SendRestoreResult(*file.link, false, "Access denied");
    return isAdministrator && static_cast<size_t>(file.totalBytes) <= kMaxBackupBytes;
}

bool CNfPbRemoteBackup::OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) {
    if (file.kind != NfTcpBackup::kFileKind) return false;
    if (status == NfTcpFileStatus::InProgress) return true;
    if (status == NfTcpFileStatus::Failed) {
        SendRestoreResult(*file.link, false, "Corrupt File");
        return true;
    }
    const auto tell = [this, ticket = Remember(*file.link)](const CNfPbBackupStore::Outcome& outcome) {
        Answer(ticket, [&](CNfTcpClientInterface& link) { SendRestoreResult(link, outcome.isGood, outcome.text); });
    };
    if (!Post([this, tell, archive = std::string(file.data.begin(), file.data.end())] { Restore(archive, tell); })) {
        tell({});
    }
    return true;
}

int CNfPbRemoteBackup::Remember(CNfTcpClientInterface& link) {
    const CGrabSimpleMutex guard(&lock_, "Remember");
    links_[++lastTicket_] = &link;
    return lastTicket_;
}

void CNfPbRemoteBackup::Answer(int ticket, const std::function<void(CNfTcpClientInterface&)>& send) {
    const CGrabSimpleMutex guard(&lock_, "Answer");
    if (const auto entry = links_.extract(ticket)) send(*entry.mapped());
}

void CNfPbRemoteBackup::OnLinkClosed(CNfTcpClientInterface& link) {
    const CGrabSimpleMutex guard(&lock_, "OnLinkClosed");
    std::erase_if(links_, [&link](const auto& entry) { return entry.second == &link; });
}

#include "nfprocbase/backup/NfPbUserSaveConfig.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/backup/NfPbRemoteBackup.h"
#include "platform/files/File.h"

CNfRemovableMediaFilter CNfPbUserSaveConfig::GetUserMedia() {
    CNfRemovableMediaFilter filter{.title = MakeTitle("USB Drive"), .fullBelowKiB = 10240, .hasStatusLabel = true};
    CRegistryHandler::ReadStringAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu", "UserMedia",
                                   filter.path);
    return filter;
}

void CNfPbUserSaveConfig::Init(CNfBuilder& tree, CNfRemovableMediaFilter filter) {
    if (filter.path.empty()) return;
    // The tree of recovery mode has another name.
    const std::string product = MakeSafeFileName(process_.setup->productName.GetLongestText());
    archivePath_ = filter.path + "/" + product + " configuration.zip";
    filter.builder = &tree;
    tree.MarkNextColumn();
    media_.Init(filter);

    auto command = NfMakeParameter({.key = "pb_user_save_config",
                                    .title = "Save Configuration to USB|Save to USB",
                                    .control = nfcommand,
                                    .type = nfnodata},
                                   this);
    command->optionText = filter.path;  // where the front panel puts its own settings
    command->userMask = 0;
    command->grayList.AppendConditionsFrom(media_.GetGrayConditions());
    tree.AddParameter(std::move(command));
    backup_.onSaveToMedium = [this] { backup_.ShowStatus(Save()); };
    backup_.onRestoreFromMedium = [this] { Restore(); };
}

void CNfPbUserSaveConfig::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (parameter && kind == NfKind::Command) backup_.Post(backup_.onSaveToMedium);
}

const char* CNfPbUserSaveConfig::Save() {
    const std::optional<std::string> archive = backup_.CreateBackup();
    media_.Poll();  // it may have been pulled out a moment ago
    if (!media_.IsMediaPresent()) return "No Media";
    if (media_.IsMediaFull()) return "Media Full";
    const bool isSaved =
        archive && platform::WriteWholeFile(archivePath_, *archive) && platform::FlushDisk(archivePath_);
    return isSaved ? "Saved" : "Error Writing File";
}

void CNfPbUserSaveConfig::Restore() {
    media_.Poll();
    if (!media_.IsMediaPresent()) return backup_.ShowStatus("No Media");
    backup_.Restore(platform::ReadWholeFile(archivePath_, kMaxBackupBytes).value_or(""));
}

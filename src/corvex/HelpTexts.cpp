#include "corvex/HelpTexts.h"

#include <span>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "platform/files/EmbeddedFile.h"

std::span<const platform::EmbeddedFile> GetEngineHelpFiles();
std::span<const platform::EmbeddedFile> GetConfigHelpFiles();

void AddHelpTexts(CNfBuilder& tree) {
    CNfOnlineHelpMgr& texts = tree.GetOnlineHelpMgr();
    texts.LoadFiles(GetEngineHelpFiles());

    const auto assign = [&](std::string& helpId, const std::string& name) {
        if (helpId.empty() && texts.Find(name)) helpId = name;
    };
    for (int i = 0; i < tree.GetParameterCount(); ++i) assign(tree.GetParameter(i)->helpId, tree.GetParameter(i)->key);
    CNfAudioList& sets = *tree.GetMasterAudioList();
    for (int i = 0; i < sets.GetCount(); ++i) assign(sets.GetAudioSet(i)->helpId, "pp_" + sets.GetAudioSet(i)->key);
}

void AddConfigHelpTexts(CNfBuilder& config) {
    config.GetOnlineHelpMgr().LoadFiles(GetConfigHelpFiles());
    CNfProductInfo info = config.GetProductInfo();
    info.flags |= NfProduct::HelpOffered;
    config.SetProductInfo(info);
}

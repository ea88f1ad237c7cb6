#include "nfprocbase/config/NfPbMetaConfig.h"

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/config/NfPbConfig.h"

bool CNfPbMetaConfig::CreateMetaCfg() {
    constexpr size_t kShortName = 6;
    const CNfProcBaseInitStruct& setup = *process_.setup;
    CNfProductInfo info;
    for (const std::string& variant : setup.productName.Variants) {
        info.productName.Add(variant + (variant.size() > kShortName ? " Meta Config" : " Meta Cfg"));
    }
    info.hostName = process_.hostInfo.hostName;
    info.version = setup.version;
    info.productCode = setup.productCode;
    info.flags = NfProduct::FlagA;
    tree_.SetProductInfo(info);

    tree_.primaryFile = files_.OpenSettingsFile(process_.uniqueName + " - MetaCfgOpt.ini", true);
    const bool isRead = tree_.primaryFile && tree_.primaryFile->Load();
    const CStringAbbr title = MakeTitle("Meta Configuration|Meta Config|Meta Cfg");
    tree_.SetContext({.instanceTitle = setup.instanceTitleMeta, .coreTitle = title, .instance = 0, .core = 0});
    tree_.SetGroupTitle(title, "Meta Cfg");
    process_.hooks->DeclareMetaConfigParameters(tree_, *this);
    tree_.usesVisualisation = false;
    tree_.Finalize();
    return isRead;
}

void CNfPbMetaConfig::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter && kind == NfKind::Loaded) process_.hooks->OnMetaConfigLoaded(tree_);
}

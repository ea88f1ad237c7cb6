#include "nfguipages/window/tree/StandardPlaceholders.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nfguipages/audio/VoDivPage_FwkAudioState.h"
#include "nfguipages/pages/password/VoDivPage_Password.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/tree/LevelPages.h"
#include "nfguipages/window/tree/Placeholders.h"
#include "nfguipages/window/tree/WindowParameters.h"

namespace nfgui {
namespace {

constexpr std::string_view kFileTransferPrefix = "placeholder_filetransfer_";

bool AddPasswordPage(CPlaceholders& placeholders, const CWindowContext& context, CNfParameter& password,
                     CLevelPages& pages) {
    if (password.editStyle != kNfEditPassword) return false;
    auto& state = placeholders.Keep(std::make_unique<CVoDivPage_PasswordState>(password));
    CVoDivPageBuilderParams params = pages.MakeParams(password.groupTitle.first, PageKind::Password);
    params.pageState = &state;
    state.Init(pages.AddPage(params), context.GetProduct().productName.Get(0));
    return true;
}

// The adjustment levels of a core share one state.
bool AddFrameworkAudioPage(CPlaceholders& placeholders, CWindowContext& context, CNfParameter& source,
                           CLevelPages& pages) {
    if (context.GetTree().GetMasterAudioList()->GetCount() == 0) return false;
    std::vector<CVoDivPage_FwkAudioState*>& states = context.frameworkAudioStates;
    auto state = std::ranges::find(states, &source, [](const auto* each) { return &each->GetParameter(); });
    if (state == states.end()) {
        const int number = static_cast<int>(states.size());
        auto made = std::make_unique<CVoDivPage_FwkAudioState>(
            context.GetTree(), source, context.GetSection("fwkAudioPage" + std::to_string(number)), number);
        made->Rebuild();
        state = states.insert(states.end(), &placeholders.Keep(std::move(made)));
    }
    CVoDivPageBuilderParams params = pages.MakeParams(source.groupTitle.first, PageKind::FrameworkAudio);
    params.pageState = *state;
    pages.AddPage(params);
    return true;
}

// A front panel has no files of its own, and only shows that the transfer exists.
std::unique_ptr<CNfParameter> CopyFileTransfer(const CNfParameter& placeholder) {
    auto copy = std::make_unique<CNfParameter>(placeholder);
    copy->key = "ft_" + placeholder.key.substr(kFileTransferPrefix.size());
    copy->Set(NfFlag::Visible);
    copy->Finalize();
    return copy;
}

}  // namespace

void AddStandardPlaceholders(CPlaceholders& placeholders, CWindowContext& context, CWindowParameters& own) {
    placeholders.AddItemRule("placeholder_gui_version", [&own](CNfParameter&) { return &own.GetGuiVersion(); });
    placeholders.AddItemRule("placeholder_current_user", [&own](CNfParameter&) { return &own.GetCurrentUser(); });
    placeholders.AddItemRule(CWindowParameters::kLocationKey, [](CNfParameter& location) { return &location; });
    if (context.params.frontPanel) {
        placeholders.AddItemRule(std::string(kFileTransferPrefix) + "*", [&placeholders](CNfParameter& placeholder) {
            return placeholders.KeepParameter(CopyFileTransfer(placeholder));
        });
    }

    placeholders.AddPageRule("fwk_audio_downmix", [](CNfParameter&, CLevelPages&) { return true; });
    placeholders.AddPageRule("fwk_audio_sel", [&](CNfParameter& source, CLevelPages& pages) {
        return AddFrameworkAudioPage(placeholders, context, source, pages);
    });
    placeholders.AddPageRule("security_password*", [&](CNfParameter& password, CLevelPages& pages) {
        return AddPasswordPage(placeholders, context, password, pages);
    });
}

}  // namespace nfgui

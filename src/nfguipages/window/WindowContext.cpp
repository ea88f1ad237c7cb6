#include "nfguipages/window/WindowContext.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/base/WindowAccess.h"
#include "nftcp/client/NfTcpClient.h"

namespace nfgui {
namespace {

// Whatever the engine asks for.
constexpr int kMostDisplays = 64;
constexpr int kMostFileRecorders = 64;

}  // namespace

WindowOptions::WindowOptions(const std::string& text)
    : commandLine(text),
      alwaysOnTop(GetOptionInt(text, "always_on_top", 0)),
      factoryMode(HasOption(text, "factory_mode")),
      wheelAdjust(HasOption(text, "wheel_adjust")),
      wheelDivisor(std::max(1, GetOptionInt(text, "wheel_adjust", 1))),
      showLogo(HasOption(text, "show_logo")),
      noStatusLogo(HasOption(text, "no_brenn_logo")),
      helpDev(HasOption(text, "helpdev")),
      helpDevFile(GetOptionString(text, "helpdev")),
      allLevels(HasOption(text, "all_levels")),
      displaysOnly(HasOption(text, "displays_only")),
      fileRecorders(GetOptionInt(text, "file_recorders", 0)) {}

CWindowContext::CWindowContext(CMainWindowGL& mainWindow, CVoDivWindowBase& base, const WindowOptions& windowOptions,
                               const CVoDivWindowParams& windowParams)
    : window(mainWindow), options(windowOptions), params(windowParams), base_(base) {}

void CWindowContext::Request(Update update) {
    const bool isFirst = request_ == Update::None;
    request_ = std::max(request_, update);
    if (isFirst && onRequest) onRequest();
}

CWindowContext::Update CWindowContext::TakeRequest() {
    return std::exchange(request_, Update::None);
}

void CWindowContext::SetViewMode(ViewMode mode, int display) {
    viewMode = mode;
    onlyDisplay = mode == ViewMode::OneDisplay ? display : -1;
    Request(Update::Everything);
}

void CWindowContext::TellOwner(VoDivWindowEvent::Type type, int value) const {
    if (params.callback) params.callback->OnGuiWindowEvent(base_, {type, value});
}

CNfObjectServer& CWindowContext::GetTree() const {
    return *params.client;
}

const CNfProductInfo& CWindowContext::GetProduct() const {
    return GetTree().GetProductInfo();
}

CVirtualPreset_SectionContainer* CWindowContext::GetSection(const std::string& name) const {
    return params.settings->FindOrAddSection(name.c_str());
}

Element CWindowContext::GetButtonElement() const {
    return GetManager().GetSkin()->IsMono() ? Element::Button : Element::LargeButton;
}

void CWindowContext::RestoreGround(const Rect& area) const {
    CBitmapDC* const bitmap = GetPhysicalWindow().GetBitmap();
    const Rect inside = bitmap ? area.Intersection(bitmap->GetRect()) : Rect{};
    if (inside.IsEmpty()) return;
    const CGrabBitmap grab(*bitmap);
    bitmap->CopyRect(GetManager().GetBackBuffer(), inside, inside.Origin());
}

bool CWindowContext::MayAccess(const CNfParameter& parameter) const {
    return nfgui::MayAccess(params, parameter);
}

bool CWindowContext::BelongsHere(const CNfParameter& parameter) const {
    return nfgui::BelongsHere(params, parameter);
}

bool CWindowContext::IsHelpOffered() const {
    return (GetProduct().flags & NfProduct::HelpOffered) != 0;
}

bool CWindowContext::IsNavigationOffered() const {
    return (GetProduct().flags & NfProduct::FlagB) != 0;
}

int CWindowContext::GetMaxDisplays() const {
    const CNfProductInfo& product = GetProduct();
    const bool isLocal = params.frontPanel || !GetTree().IsRemoteHost();
    const int wanted = params.maxDisplays != 0 ? params.maxDisplays : params.IsAnyFrontPanel() ? 6 : 8;
    const int most = isLocal ? product.maxLocalDisplays : product.maxRemoteDisplays;
    const int least = isLocal ? product.minLocalDisplays : product.minRemoteDisplays;
    return std::clamp(std::max(std::min(wanted, most), least), 0, kMostDisplays);
}

bool CWindowContext::OffersLocalAudio() const {
    return !params.frontPanel && GetTree().GetMasterAudioList()->GetCount() > 0;
}

bool CWindowContext::HasLocalAudioOut() const {
    return OffersLocalAudio() && (params.audioOutMask & GetProduct().audioOutBits) != 0;
}

bool CWindowContext::HasMicInput() const {
    return OffersLocalAudio() && (params.microphoneMask & GetProduct().microphoneBits) != 0;
}

bool CWindowContext::HasMpxMonitor() const {
    return HasLocalAudioOut() && (GetProduct().flags & NfProduct::HasMpxSet) != 0 && GetProduct().mpxMonitor != 0;
}

int CWindowContext::GetFileRecorderCount() const {
    if (!OffersLocalAudio()) return 0;
    const int wanted = options.fileRecorders != 0 ? options.fileRecorders : GetProduct().fileRecorderCount;
    return std::clamp(wanted, 0, kMostFileRecorders);
}

}  // namespace nfgui

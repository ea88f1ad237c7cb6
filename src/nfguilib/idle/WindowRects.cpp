#include "nfguilib/idle/WindowRects.h"

#include "nfcommonlib/system/settings/IniExchange.h"
#include "nfguilib/physical/PhysicalWindow.h"

namespace nfgui {
namespace {

Rect ReadWindowRect(const CPhysicalWindow& window, const char* section, const std::string& file) {
    Rect rect = window.GetWindowRect();
    ExchangeWindowRectInFile(file, rect, section, IniMode::Read, true);
    return rect;
}

}  // namespace

void SaveWindowRect(const CPhysicalWindow& window, const char* section, const std::string& file) {
    if (!window.IsCreated() || window.IsMinimized()) return;
    Rect rect = window.GetWindowRect();
    ExchangeWindowRectInFile(file, rect, section, IniMode::Write, false);
}

void RestoreWindowRect(CPhysicalWindow& window, const char* section, const std::string& file) {
    window.SetRect(ReadWindowRect(window, section, file));
}

void RestoreWindowPosition(CPhysicalWindow& window, const char* section, const std::string& file) {
    window.SetRect(Rect::At(ReadWindowRect(window, section, file).Origin(), window.GetWindowRect().GetSize()));
}

}  // namespace nfgui

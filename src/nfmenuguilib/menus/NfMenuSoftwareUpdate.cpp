#include "nfmenuguilib/menus/NfMenuSoftwareUpdate.h"

#include <utility>

#include "nfcommonlib/timers/GuiTimer.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

constexpr int kMediaCheckMs = 2000;

std::string NoMediaText(const CNfMenuSoftwareUpdateSetup& setup) {
    if (setup.isScreenSmall) {
        return "No media found.\n\nMake sure the " + setup.productName +
               " updater USB flash\ndrive is securely inserted.";
    }
    return "No media found.\n\nPlease make sure the " + setup.productName +
           " updater USB flash drive is securely inserted.\n\n"
           "It may take a few seconds for the USB flash drive to be recognized.";
}

}  // namespace

// Grey without the drive; with drive and watchdog it leads to the question.
class CNfMenuSoftwareUpdate::CRunRow : public CNfMenuFolder, private CGuiTimer_Handler {
public:
    explicit CRunRow(CNfMenuSoftwareUpdate& menu)
        : CNfMenuFolder(MakeTitle("Run the Updater|Run Updater"), MakeTitle("Run Updater")),
          menu_(menu),
          hasMedia_(FindMedia()) {
        mediaTimer_.SetHandler(this);
        mediaTimer_.Start(kMediaCheckMs);
    }

    bool IsSubMenu() override { return hasMedia_ && menu_.handler_.CheckWatchdog(reason_); }
    void Paint() override { PaintLine({.text = GetLineText(), .kind = MenuLineKind::SubMenu, .inactive = !hasMedia_}); }
    void OnRight() override { GetOwnerMenu()->ShowHint(hasMedia_ ? reason_.Get(0) : NoMediaText(menu_.setup_)); }
    void OnPress() override { OnRight(); }

    void OnEnter() override {
        if (!menu_.handler_.CheckWatchdog(reason_)) {
            AddLabels({"No updater available", ""});
            return AddLabel(reason_);
        }
        AddLabels({"", "Updating the software|Updating", "will take your station|will take you", "OFF THE AIR.", ""});
        AddQuestion(
            MenuLineKind::Bar, [this] { GetOwnerMenu()->GoBack(menu_); }, [this] { Run(); });
    }

private:
    bool FindMedia() const {
        return menu_.setup_.mediaPath.empty() || menu_.setup_.getFreeBytes(menu_.setup_.mediaPath);
    }

    void OnGuiTimer(CGuiTimer* /*timer*/) override {
        const bool hasMedia = FindMedia();
        if (std::exchange(hasMedia_, hasMedia) != hasMedia) Refresh();
    }

    void Run() {
        CStringAbbr reason;
        if (menu_.handler_.RunUpdater(reason)) return menu_.setup_.closeWindow();
        CNfMenu& tree = *GetOwnerMenu();
        tree.GoBack(menu_);
        tree.ShowHint(reason.Get(0));
    }

    CNfMenuSoftwareUpdate& menu_;
    bool hasMedia_;
    CStringAbbr reason_;  // why the watchdog cannot be asked
    CGuiTimer mediaTimer_;
};

CNfMenuSoftwareUpdate::CNfMenuSoftwareUpdate(CNfMenuSoftwareUpdateSetup setup)
    : CNfMenuFolder(MakeTitle("USB Update|USB Upd")), setup_(std::move(setup)), handler_(setup_.watchdog) {}

void CNfMenuSoftwareUpdate::OnEnter() {
    AddLabels({"", "To update the software,|To update,", "first insert the USB|insert the USB",
               "flash drive, then|drive, then", ""});
    Add<CRunRow>(*this);
}

}  // namespace nfgui

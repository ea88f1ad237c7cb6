#include "nfguipages/services/update/VoDivSoftwareUpdate.h"

#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguipages/services/StandIns.h"

namespace nfgui {

CVoDivSoftwareUpdate::CVoDivSoftwareUpdate(CPhysicalWindow& window, CWatchdogLink* watchdog,
                                           const CNfParameter& placeholder)
    : window_(window),
      handler_(watchdog),
      watch_(
          [this](CNfParameter&, int kind) {
              if (kind == NfKind::Command) OnPressed();
          },
          "CVoDivSoftwareUpdate") {
    // The medium is only read, so it is never too full.
    if (const std::string path = placeholder.GetOptionText(); !path.empty()) {
        media_.Init({.path = path, .fullBelowKiB = 0});
    }
    button_ = MakeStandInButton(placeholder, "software_update", MakeTitle("Update from USB|Update/USB"),
                                media_.GetGrayConditions());
    watch_.Watch(button_.get());
}

void CVoDivSoftwareUpdate::OnPressed() {
    CStringAbbr reason;
    if (!handler_.CheckWatchdog(reason)) {
        GlMessageBox(reason.Get(0), "Updater not found", kBoxOk, &window_);
        return;
    }
    const Watched self(this);
    const int answer = GlMessageBox("Running the updater will take your station off the air!\n\nAre you sure?",
                                    "Run Updater", kBoxYesNo | kBoxWarning, &window_);
    if (!self || answer != kResultYes) return;
    if (handler_.RunUpdater(reason)) return window_.PostClose();
    GlMessageBox("Error running updater!\n\n" + reason.Get(0), "Error running updater", kBoxOk, &window_);
}

}  // namespace nfgui

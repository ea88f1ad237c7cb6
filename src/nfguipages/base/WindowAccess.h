#pragma once

class CNfParameter;

// Which parameters a window shows.
namespace nfgui {

struct CVoDivWindowParams;

bool MayAccess(const CVoDivWindowParams& window, const CNfParameter& parameter);    // with its mask and as its user
bool BelongsHere(const CVoDivWindowParams& window, const CNfParameter& parameter);  // on a front panel, a remote host

}  // namespace nfgui

#pragma once

#include <memory>
#include <string>

#include "newframeworklib/params/NfParameter.h"

class CNfObjectServer;
class CNfTcpClientInterface;

// A service shows parameters of its own in place of the engine's placeholders. They stand in no tree.
namespace nfgui {

class CPhysicalWindow;

// Where a service works. All three outlive it.
struct ServiceSite {
    CNfObjectServer& tree;
    CNfTcpClientInterface& link;
    CPhysicalWindow& window;  // owns its dialogs
};

// Each takes the placeholder's place on the page and its help, and is grey when that is or one of `moreGray` holds.
std::unique_ptr<CNfParameter> MakeStandInButton(const CNfParameter& placeholder, const std::string& key,
                                                const CStringAbbr& title,
                                                const CNfParameterAutoGrayList& moreGray = {});
std::unique_ptr<CNfParameter> MakeStandInLabel(const CNfParameter& placeholder, const std::string& key,
                                               const CStringAbbr& title);

// A hidden state that is 1 while a transfer runs. The text is the reason that grey buttons give.
std::unique_ptr<CNfParameter> MakeBusyState(const char* key, const char* text);

}  // namespace nfgui

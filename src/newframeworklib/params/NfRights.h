#pragma once

#include <string>
#include <string_view>

#include "newframeworklib/params/NfParameter.h"

// Who may see and change what. Every road to a parameter asks CNfParameter::MayChange before it changes one, and shows
// what GetPublishedText gives; the rules of both stand in NfRights.cpp.

// Stands in the place of an access level for those who were asked for no password: web pages, UDP commands, task
// scripts.
constexpr int kNfNoLogin = 1000;

// What a text must not give away.
enum class NfSecret {
    None,
    Login,     // user names and passwords within the addresses that it holds; shown to whoever may change them
    Word,      // all of it; likewise
    Password,  // all of it, shown to its owners alone. Follows from the edit style
};
NfSecret NfGetSecret(const CNfParameter& parameter);
void NfMarkSecret(CNfParameter& parameter, NfSecret secret);  // Login or Word, while it is declared

// No access level but the administrator's may change it.
bool NfIsForAdministratorAlone(const CNfParameter& parameter);

// Closes it to kNfNoLogin.
void NfDemandLogin(CNfParameter& parameter, bool on);

// Whether the parameter's isOpenText lets this access level choose the text.
bool NfMayChoose(const CNfParameter& parameter, const std::string& text, int level);

// The bits of the second flag word that hold these marks. They are the engine's own and do not travel.
constexpr uint32_t kNfUnsentFlags2 = 7U << 28;

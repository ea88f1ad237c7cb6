#pragma once

#include <string>

class CNfObjectServer;
class CNfParameter;
class CNfParameterCallback;

// What programs may do that have not logged in: senders to the UDP port, task scripts, callers of the web pages.
// Whoever adds another such road finds and sets parameters through these operations, and it is as closed as the others.

// A whitelist proves who opens a connection, since he has to answer from that address. On a single datagram anybody can
// write a listed address.
enum class NfCaller { Proven, Forgeable };

// Null for what does not exist for this caller. A forgeable one reaches nothing that is the administrator's alone, such
// as addresses and the clock, and no password.
CNfParameter* NfFindForScript(CNfObjectServer& tree, const std::string& name, NfCaller caller);

// What opens the machine to others, or has it call them: everything that is closed to forgeable callers, and ports. A
// link, a picture or a playlist that somebody opens here sends a web request too, so a plain one is not enough for
// these.
bool NfOpensMachine(const CNfParameter& parameter);

// SetValueText for whoever gives a parameter by its name: NfSetByScript, and clients that have logged in. "On" reaches
// the owner of a switch that is on already: that of the internal playback is, while music stands in for a silent input,
// and the order makes the music the programme. Passwords get "?" for letters that Windows-1252 lacks, as logins do.
bool NfSetByOrder(CNfParameter& parameter, CNfParameterCallback* sender, const std::string& value, int setFlags);

enum class NfOrderResult { Done, ReadOnly, NoSuchValue, NoSuchPreset };

// Runs a command, or sets a value that the parameter can have. What the engine itself shows is no setting; with
// isDirect its texts are, for a script that fills one.
[[nodiscard]] NfOrderResult NfSetByScript(CNfParameter& parameter, const std::string& value, bool isDirect = false);
// '+' and '-' move a slider or toggle by a number of steps. '<' raises it to at least this limit and '>' lowers it to
// at most. That is a value as NfSetByScript reads it, or a number of steps too.
enum class NfLimit { Value, Steps };
[[nodiscard]] NfOrderResult NfStepByScript(CNfParameter& parameter, char operation, const std::string& value,
                                           NfLimit limit);
// Like NfSetByScript, but the name of a preset loads that preset.
[[nodiscard]] NfOrderResult NfSetOrLoadByScript(CNfObjectServer& tree, CNfParameter& parameter,
                                                const std::string& value);

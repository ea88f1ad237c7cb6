#pragma once

#include <map>
#include <string>

// The ports by which the engine is operated, each with its owner: "the web pages". Other settings name ports too, and
// must not lock the operator out, so no other server opens one of these, not even before its owner has. Any thread but
// audio threads.
void SetOwnPorts(std::map<int, std::string> ports);  // 0: that server is off
std::string FindPortOwner(int port);                 // empty when the port is for whoever opens it first

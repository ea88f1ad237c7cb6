#pragma once

#include <memory>
#include <string>

// The ports of the engine's own servers, TCP and UDP alike. Settings name ports and addresses too, and may come from
// people who should not get at these. Any thread but audio threads.

// Stands in the list for as long as this object, or a copy of it, exists.
class COwnPort {
public:
    COwnPort() = default;
    // With an owner, such as "the web pages", no other server may open the port, not even before its owner has.
    explicit COwnPort(int port, std::string owner = "");

private:
    std::shared_ptr<const void> entry_;
};

bool IsOwnPort(int port);
std::string FindPortOwner(int port);  // empty when the port is for whoever opens it first

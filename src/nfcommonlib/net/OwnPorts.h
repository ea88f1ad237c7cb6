#pragma once

#include <memory>
#include <string>

// The ports by which the engine is operated. Other settings name ports too, and must not lock the operator out. Any
// thread but audio threads.

// For as long as this object, or a copy of it, exists, no other server may open the port, not even before its owner
// has: "the web pages".
class COwnPort {
public:
    COwnPort() = default;
    COwnPort(int port, std::string owner);

private:
    std::shared_ptr<const void> entry_;
};

std::string FindPortOwner(int port);  // empty when the port is for whoever opens it first

#pragma once

// What the engine sends to its SNMP agents: packages with the compact header and CSerialize payloads. The agent sends
// nothing.
namespace snmp {

inline constexpr int kLinkPort = 19226;
inline constexpr int kLinkVersion = 1000;
inline constexpr int kAgentConsolePort = 3230;

enum LinkPackage : int {
    kPackageListStart = 61,  // with the version; every published value follows
    kPackageKeepAlive = 62,  // every two seconds
    kPackageValue = 63,      // a human path, and an integer or a text
};

enum LinkField : int { kFieldHumanPath = 1, kFieldInteger = 2, kFieldText = 3, kFieldVersion = 4 };

}  // namespace snmp

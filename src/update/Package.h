#pragma once

#include <string>
#include <string_view>

// An update package (*.pak) is a program that installs what it carries:
//
//     the updater program | payload | size of the payload (8 bytes, least first) | signature (Signature.h)
//
// Its version note tells which product it is for. Started with "/S" it installs without asking; with "/S
// /IDENTIFY=FILE" it only writes its description into that INI file. Older packages install too: that is the way back.
namespace update {

inline constexpr char kIdentitySection[] = "UpdaterID", kIdentityKey[] = "Type";

std::string_view GetPayload(std::string_view signedPackage);  // empty when it has none

// "Corvex Updater". The options are the option text of the parameter that offers the upload.
std::string GetExpectedDescription(const std::string& product, const std::string& options = {});

// Reads the version note and runs nothing, so a GUI can ask before it uploads.
[[nodiscard]] bool CheckDescription(const std::string& path, const std::string& expected, std::string& error);

// Runs the package and compares its answer. Only after its signature was checked.
[[nodiscard]] bool CheckIdentity(const std::string& path, const std::string& expected, std::string& error);

// Runs a program that is to tell who it is, and ends it when it takes too long. False when it did not end by itself.
[[nodiscard]] bool RunToIdentify(const std::string& path, const std::string& firstArgument,
                                 const std::string& secondArgument);

// --- Idle: no program switches these on; devtools/update_package packs with it ---

std::string Pack(std::string program, std::string_view payload);  // not signed yet

}  // namespace update

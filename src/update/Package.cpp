#include "update/Package.h"

#include <cstdint>

#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "update/Signature.h"

namespace update {
namespace {

constexpr size_t kSizeBytes = 8;
constexpr uint32_t kIdentifyLimitMs = 20000;

bool Refuse(std::string& error, const char* text) {
    error = text;
    return false;
}

}  // namespace

std::string_view GetPayload(std::string_view signedPackage) {
    const std::string_view content = GetSignedContent(signedPackage);
    if (content.size() < kSizeBytes) return {};
    const size_t end = content.size() - kSizeBytes;
    uint64_t size = 0;
    for (size_t i = 0; i < kSizeBytes; ++i) size |= uint64_t{static_cast<uint8_t>(content[end + i])} << 8 * i;
    return size <= end ? content.substr(end - size, size) : std::string_view();
}

std::string GetExpectedDescription(const std::string& product, const std::string& options) {
    const std::string type = GetOptionString(options, "type");
    return product + " " + (type.empty() ? "Updater" : type);
}

bool CheckDescription(const std::string& path, const std::string& expected, std::string& error) {
    CGetFileVersion version;
    if (!version.Load(path)) return Refuse(error, "File Invalid (Code 4)");
    const std::string description = version.GetString("FileDescription");
    if (description.empty()) return Refuse(error, "File Invalid (Code 5)");
    return description == expected || Refuse(error, "File Invalid (Code 6 - Wrong Product)");
}

// The answer lies beside the package, where no other user can put one.
bool CheckIdentity(const std::string& path, const std::string& expected, std::string& error) {
    const std::string answerPath = path + ".ini";
    (void)platform::DeleteFile(answerPath);
    const bool hasRun = RunToIdentify(path, "/S", "/IDENTIFY=" + answerPath);
    const std::string answer = ReadProfileString(answerPath, kIdentitySection, kIdentityKey, "");
    (void)platform::DeleteFile(answerPath);
    if (!hasRun) return Refuse(error, "Unable to verify integrity (Code 7)");
    return answer == expected || Refuse(error, "Integrity check failed (Code 8)");
}

bool RunToIdentify(const std::string& path, const std::string& firstArgument, const std::string& secondArgument) {
    platform::CProcess process;
    if (!process.Start({.arguments = {path, firstArgument, secondArgument}})) return false;
    if (process.Wait(kIdentifyLimitMs)) return true;
    process.Terminate(true);
    return false;
}

// --- Idle: no program switches these on ---

std::string Pack(std::string program, std::string_view payload) {
    program += payload;
    for (size_t i = 0; i < kSizeBytes; ++i) program += static_cast<char>(uint64_t{payload.size()} >> 8 * i);
    return program;
}

}  // namespace update

// Makes keys, and packs, signs and verifies software for stations.

#include <cstdio>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "nfcommonlib/system/files/FileVersion.h"
#include "platform/files/EmbeddedFile.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/system/Process.h"
#include "update/Package.h"
#include "update/Signature.h"

std::span<const platform::EmbeddedFile> GetUpdater();

namespace {

constexpr char kUsage[] =
    "update_package keys NAME                     writes NAME.key, to be kept secret, and NAME.pub, which a\n"
    "                                             station needs as /usr/lib/corvex/update_key.pub\n"
    "update_package pack NAME.key DEB OUT.pak     an update package with this build's updater\n"
    "update_package sign NAME.key PROGRAM OUT     a signed program, for /dev_upload\n"
    "update_package verify NAME.pub FILE\n";

std::string Read(const std::string& path) {
    if (auto content = platform::ReadWholeFile(path, update::kMaxFileBytes)) return std::move(*content);
    throw std::runtime_error(path + " cannot be read, or is larger than a station takes");
}

void Write(const std::string& path, const std::string& content) {
    if (!platform::WriteWholeFile(path, content)) throw std::runtime_error(path + " cannot be written");
}

void MakeKeys(const std::string& name) {
    const std::string secretPath = name + ".key";
    if (platform::FileExists(secretPath)) throw std::runtime_error(secretPath + " exists, and stations may rely on it");
    const auto keys = update::MakeKeyPair();
    if (!keys || !platform::MakePrivateFile(secretPath)) throw std::runtime_error("No key could be made");
    Write(secretPath, keys->secretKey);
    Write(name + ".pub", keys->publicKey);
}

void WriteSigned(const std::string& keyPath, std::string content, const std::string& path) {
    const auto file = update::Sign(std::move(content), Read(keyPath));
    if (!file) throw std::runtime_error(keyPath + " is no key");
    if (file->size() > update::kMaxFileBytes) throw std::runtime_error("The file is larger than a station takes");
    Write(path, *file);
}

void Verify(const std::string& keyPath, const std::string& path) {
    if (std::string error; !update::CheckSignature(Read(path), keyPath, error)) throw std::runtime_error(error);
    CGetFileVersion version;
    (void)version.Load(path);  // without a note the texts are empty
    std::printf("Signature good: %s %s\n", version.GetString("FileDescription").c_str(),
                version.GetString("ProductVersion").c_str());
}

}  // namespace

int main() try {
    const std::vector<std::string> words = platform::CurrentArguments();
    const auto is = [&words](const char* command, size_t count) {
        return words.size() == count + 2 && words[1] == command;
    };
    platform::SetHomeFolder(".");
    if (is("keys", 1)) {
        MakeKeys(words[2]);
    } else if (is("pack", 3)) {
        WriteSigned(words[2], update::Pack(std::string(GetUpdater().front().bytes), Read(words[3])), words[4]);
    } else if (is("sign", 3)) {
        WriteSigned(words[2], Read(words[3]), words[4]);
    } else if (is("verify", 2)) {
        Verify(words[2], words[3]);
    } else {
        std::fputs(kUsage, stderr);
        return 2;
    }
    return 0;
} catch (const std::runtime_error& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}

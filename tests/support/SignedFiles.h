#pragma once

#include <string>

#include <gtest/gtest.h>

#include "platform/files/File.h"
#include "update/Package.h"
#include "update/Signature.h"

// A maker of software whose public key is installed at this path.
class CSigner {
public:
    explicit CSigner(const std::string& keyPath) { EXPECT_TRUE(platform::WriteWholeFile(keyPath, keys_.publicKey)); }

    std::string Sign(const std::string& content) const { return update::Sign(content, keys_.secretKey).value(); }

    static std::string Read(const std::string& path) { return platform::ReadWholeFile(path).value(); }
    static std::string SignAsStranger(const std::string& content) {
        return update::Sign(content, update::MakeKeyPair()->secretKey).value();
    }
    static std::string ChangeAByte(std::string file) {
        file[file.size() / 2] ^= 1;
        return file;
    }

private:
    const update::KeyPair keys_ = update::MakeKeyPair().value();
};

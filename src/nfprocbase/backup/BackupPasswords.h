#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "nfprocbase/backup/BackupArchive.h"

// The passwords of a set of settings files. In the files they are bound to this machine; in a backup they travel apart,
// under a pass phrase, or not at all.
class CBackupPasswords {
public:
    // Takes them out of the file's text. One that is protected shows by its form; empty and old clear ones by their
    // keys.
    void TakeFrom(BackupFile& settings, const std::vector<std::string>& passwordKeys);

    // Puts in those of this file for which it has no value.
    void GiveTo(BackupFile& settings) const;

    // AES-256-GCM with a key by scrypt: salt (16 bytes), nonce (12), text, tag (16).
    std::optional<std::string> Seal(const std::string& passPhrase) const;
    // Replaces the passwords of the same places. False, and no change, for a wrong phrase or a damaged text.
    [[nodiscard]] bool Unseal(std::string_view sealed, const std::string& passPhrase);

private:
    struct Entry {
        std::vector<std::string> place;  // file, sections from the outside in, key
        std::string value;               // clear; or as stored, where this machine cannot read it
        bool isClear = true;
    };
    std::vector<Entry> entries_;
};

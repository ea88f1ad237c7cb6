#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "newframeworklib/params/NfRights.h"
#include "nfprocbase/backup/BackupArchive.h"

// Which items of settings files hold a secret, by their keys (patterns).
struct BackupSecret {
    std::string key;
    NfSecret kind;
};
using BackupSecrets = std::vector<BackupSecret>;

// The passwords of a set of settings files and presets, with community words and the logins within addresses. In the
// files most are bound to this machine; in a backup they travel apart, under a pass phrase, or not at all.
class CBackupPasswords {
public:
    explicit CBackupPasswords(const BackupSecrets& secrets) : secrets_(secrets) {}

    // Takes them out of the file's text. Of an address "http://***@host/" stays.
    void TakeFrom(BackupFile& settings);

    // Puts in those of this file for which it has no value, and completes the addresses that are still the same.
    void GiveTo(BackupFile& settings) const;

    // Adds the addresses that are left without their login.
    void ListMissingLogins(const BackupFile& settings, std::set<std::string>& addresses) const;

    // AES-256-GCM with a key by scrypt: salt (16 bytes), nonce (12), text, tag (16).
    std::optional<std::string> Seal(const std::string& passPhrase) const;
    // Replaces the passwords of the same places. False, and no change, for a wrong phrase or a damaged text.
    [[nodiscard]] bool Unseal(std::string_view sealed, const std::string& passPhrase);

private:
    struct Entry {
        std::vector<std::string> place;  // file, sections from the outside in, key
        std::string value;               // clear; or as stored, where this machine cannot read it
        NfSecret kind = NfSecret::Password;
        bool isClear = true;
    };

    NfSecret KindOf(const std::string& key) const;

    const BackupSecrets& secrets_;
    std::vector<Entry> entries_;
};

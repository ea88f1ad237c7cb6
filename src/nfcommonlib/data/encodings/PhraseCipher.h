#pragma once

#include <optional>
#include <string>
#include <string_view>

// A secret that leaves the machine, under a phrase that a person knows. AES-256-GCM with a key by scrypt (N 32768, r 8,
// p 1), stored as salt (16 bytes), nonce (12), text and tag (16). Each call takes 32 MB and a tenth of a second.

std::optional<std::string> EncryptWithPhrase(std::string_view secret, std::string_view phrase);
std::optional<std::string> DecryptWithPhrase(std::string_view stored, std::string_view phrase);  // none: wrong, damaged

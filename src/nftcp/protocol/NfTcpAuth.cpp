#include "nftcp/protocol/NfTcpAuth.h"

#include "newframeworklib/wire/NfRawFields.h"
#include "nfcommonlib/data/encodings/Digests.h"

void CNfTcpAuth::ComputeDigest(std::string_view password, uint32_t challenge) {
    constexpr std::string_view kFirstSalt = "pravi", kSecondSalt = "meldo";
    CSerialize challengeBytes;
    NfAppendRaw(challengeBytes, challenge);

    CSHA1 sha;
    const auto add = [&sha](const auto& bytes) { sha.Update(bytes.data(), static_cast<unsigned>(bytes.size())); };
    add(kFirstSalt);
    add(challengeBytes.GetWritten());
    add(password);
    add(kSecondSalt);
    sha.Final();
    sha.GetHash(digest_.data());
}

bool CNfTcpAuth::Matches(const Digest& other) const {
    int difference = 0;
    for (size_t i = 0; i < digest_.size(); ++i) difference |= digest_[i] ^ other[i];
    return difference == 0;
}

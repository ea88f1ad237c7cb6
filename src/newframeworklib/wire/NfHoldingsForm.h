#pragma once

#include <cstdint>
#include <span>
#include <vector>

class CNfBitmap;
class CNfModelHoldings;
class CNfOnlineHelpMgr;
class CNfSxSrcList;
class CSerialize;
struct CNfAudioMetadata;
struct CNfSxSrcNotification;
struct CStdStringKeyValue;

// The forms of what a tree holds besides parameters and vis objects, by the rules of NfSerialize.h.

void NfWrite(CSerialize& out, const CNfBitmap& bitmap);
void NfWrite(CSerialize& out, const CNfOnlineHelpMgr& help);
void NfWrite(CSerialize& out, const CStdStringKeyValue& setting);
void NfWrite(CSerialize& out, const std::vector<CNfAudioMetadata>& metadata);
[[nodiscard]] bool NfRead(const void* bytes, int size, CNfBitmap& bitmap);
[[nodiscard]] bool NfRead(const void* bytes, int size, CNfOnlineHelpMgr& help);
[[nodiscard]] bool NfRead(const void* bytes, int size, CStdStringKeyValue& setting);
[[nodiscard]] bool NfRead(const void* bytes, int size, std::vector<CNfAudioMetadata>& metadata);

// All audio lists, sets and channels. The reader builds them in a tree that has no sets yet; what it has built before
// a failure stays, and is sound.
void NfWriteAudioModel(CSerialize& out, CNfModelHoldings& tree);
[[nodiscard]] bool NfReadAudioModel(std::span<const uint8_t> form, CNfModelHoldings& tree);

// A whole source list, which the reader makes in the tree, and a change (Updated or Removed) of one that it has.
void NfWriteSourceList(CSerialize& out, CNfSxSrcList& list);
void NfWrite(CSerialize& out, const CNfSxSrcNotification& change);
[[nodiscard]] bool NfReadSourceList(std::span<const uint8_t> form, CNfModelHoldings& tree);
[[nodiscard]] bool NfApplySourceListChange(std::span<const uint8_t> form, CNfModelHoldings& tree);

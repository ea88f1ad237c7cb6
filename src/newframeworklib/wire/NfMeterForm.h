#pragma once

#include <cstdint>
#include <span>

class CNfMeterDataItem;
class CSerialize;
struct CNfMeterDataItemExt;
struct CNfMeterData;
struct CNfMeterLayoutGrid;

// Meters on the remote link: a whole frame to start with, then what differs from the frame before. Writers clear out
// first. A reader that answers false leaves the data sound, but perhaps changed in part.

void WriteMeterStart(CSerialize& out, const CNfMeterData& now);
void WriteMeterUpdate(CSerialize& out, const CNfMeterData& now, const CNfMeterData& previous);
[[nodiscard]] bool ReadMeterStart(const void* bytes, int size, CNfMeterData& data);
[[nodiscard]] bool ReadMeterUpdate(const void* bytes, int size, CNfMeterData& data);  // data: the frame before

// The bytes of an extension, without a tag. The kind of the item tells how they are read.
void NfAppendExtension(CSerialize& out, const CNfMeterDataItemExt& extension);
[[nodiscard]] bool NfReadExtension(std::span<const uint8_t> bytes, CNfMeterDataItem& item);

void NfWrite(CSerialize& out, const CNfMeterLayoutGrid& grid);
[[nodiscard]] bool NfRead(const void* bytes, int size, CNfMeterLayoutGrid& grid);

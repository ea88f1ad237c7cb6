#pragma once

class CSerialize;
struct CNfMeterData;
struct CNfMeterLayoutGrid;

// Meters on the remote link: a whole frame to start with, then what differs from the frame before. Writers clear out
// first. A reader that answers false leaves the data sound, but perhaps changed in part.

void WriteMeterStart(CSerialize& out, const CNfMeterData& now);
void WriteMeterUpdate(CSerialize& out, const CNfMeterData& now, const CNfMeterData& previous);
[[nodiscard]] bool ReadMeterStart(const void* bytes, int size, CNfMeterData& data);
[[nodiscard]] bool ReadMeterUpdate(const void* bytes, int size, CNfMeterData& data);  // data: the frame before

void NfWrite(CSerialize& out, const CNfMeterLayoutGrid& grid);
[[nodiscard]] bool NfRead(const void* bytes, int size, CNfMeterLayoutGrid& grid);

#include "nfcommonlib/system/programs/DllAccess.h"

#include <algorithm>

#include "nfcommonlib/threads/DebugPrintf.h"

void* CDllAccess::GetProc(const char* name) const {
    void* function = nullptr;
    if (!TryGetProc(function, name) && IsLoaded()) DebugPrintf("!!!DLL FUNCTION NOT FOUND!!! '%s'\n", name);
    return function;
}

bool CDllAccess::TryGetProc(void*& function, const char* name) const {
    function = library_.Find(name);
    return function != nullptr;
}

int WidenText(const std::string& text, char16_t* destination, int capacity) {
    if (capacity < 1) return 0;
    const int count = std::min(static_cast<int>(text.size()), capacity - 1);
    *std::transform(text.begin(), text.begin() + count, destination, [](unsigned char byte) { return byte; }) = 0;
    return count;
}

#include "nfcommonlib/system/settings/IniExchange.h"

#include "nfcommonlib/system/settings/SettingsFile.h"

bool ExchangeWindowRectInFile(const std::string& file, platform::Rect& rect, const char* section, IniMode mode,
                              bool derive) {
    constexpr int kMinimisedPosition = -32000;
    const bool isWriting = mode == IniMode::Write;
    if (isWriting && rect.x == kMinimisedPosition && rect.y == kMinimisedPosition) return true;
    const std::string name = GetIniSectionName(section);
    const auto exchange = [&](const char* key, int& value) {
        return ExchangeIniInt(mode, name.c_str(), key, value, file);
    };

    int left = rect.x, top = rect.y, right = rect.Right(), bottom = rect.Bottom();
    bool isDone = exchange("wndrect_top", top) && exchange("wndrect_left", left);
    if (isWriting || derive) {
        bottom = top + rect.height;
        right = left + rect.width;
        isDone = isDone && exchange("wndrect_bottom", bottom) && exchange("wndrect_right", right);
    }
    rect = platform::Rect::FromEdges(left, top, right, bottom);
    return isDone;
}

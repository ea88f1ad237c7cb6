#include "nfcommonlib/system/programs/WindowStuff.h"

bool CWindowStuff::Create(const std::string& title) {
    if (GetWindow() != 0) return false;
    const auto dispatch = [this](const platform::WindowMessage& message) {
        return Dispatch(message.message, message.wParam, message.lParam);
    };
    if (!window_.Create(title, dispatch)) return false;
    Dispatch(kCreatedMessage, 0, 0);
    return true;
}

void CWindowStuff::Destroy() {
    window_.Destroy();
}

int32_t CWindowStuff::Dispatch(uint32_t message, int32_t wParam, int32_t lParam) {
    int32_t result = 0;
    if (parent && parent->HandleWindowMessage(GetWindow(), message, wParam, lParam, result)) return result;
    return WindowProc(message, wParam, lParam);
}

int32_t CWindowStuff::WindowProc(uint32_t, int32_t, int32_t) {
    return 0;
}

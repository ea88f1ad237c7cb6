#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <typeinfo>

#include "nfguilib/messages/Watched.h"
#include "nfguilib/messages/WindowCodes.h"

namespace nfgui {

class CPageLayoutItem;
class CWindowMessageCallback;
struct CControlNotify;

// A pointer that remembers its type. It is valid for the call only, and is read with exactly the type that it was
// given as: a base or derived class gives null.
class MessageData {
public:
    MessageData() = default;
    MessageData(std::nullptr_t) {}
    template <class T>
    MessageData(T* object) : object_(const_cast<std::remove_const_t<T>*>(object)), type_(&typeid(Tag<const T>)) {}

    template <class T>
    T* As() const {
        return object_ && *type_ == typeid(Tag<const T>) ? static_cast<T*>(object_) : nullptr;
    }
    explicit operator bool() const { return object_ != nullptr; }

private:
    template <class T>
    struct Tag {};  // spares the callers the definition of T

    void* object_ = nullptr;
    const std::type_info* type_ = nullptr;
};

//     control.Send({GM_SETRECT, 0, &rect});
//     if (message.code == GM_SETRECT) Move(*message.data.As<Rect>());
struct WindowMessage {
    WindowCode code;
    intptr_t value = 0;
    MessageData data;
    CWindowMessageCallback* sender = nullptr;
    RelayLevel level = kFromOutside;
    int* result = nullptr;  // for the handler's answer, where the sender wants one

    Point GetPosition() const { return UnpackPoint(value); }
    PointerType GetDevice() const { return data.As<PointerType>() ? *data.As<PointerType>() : PointerType::Unknown; }
    bool IsMouseButton() const { return code >= GM_LBUTTONDOWN && code <= GM_RBUTTONDBLCLK; }
    void SetResult(int answer) const {
        if (result) *result = answer;
    }
    WindowMessage From(CWindowMessageCallback* newSender, RelayLevel newLevel) const {
        return {code, value, data, newSender, newLevel, result};
    }
};

// Everything that takes window codes or the notifications of controls. Both are answered with true when they were
// handled and are not to be passed on. Callbacks are never owned by those who call them, and may be deleted at any
// time on the GUI thread: the toolkit only watches them.
class CWindowMessageCallback : public CWatchable {
public:
    virtual ~CWindowMessageCallback() = default;

    bool Send(const WindowMessage& message) {
        const CServing serving(*this);
        return OnWindowMessage(message);
    }
    bool SendNotify(CControlNotify& notify) {
        const CServing serving(*this);
        return OnControlNotify(notify);
    }

    // To be overridden; others call them through the two above.
    virtual bool OnWindowMessage(const WindowMessage& /*message*/) { return false; }
    virtual bool OnControlNotify(CControlNotify& /*notify*/) { return false; }

    CPageLayoutItem* layoutItem = nullptr;  // the item that made this control, if any
};

}  // namespace nfgui

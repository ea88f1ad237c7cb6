#pragma once

#include <atomic>
#include <memory>

namespace nfgui {

// Any handler may delete any window, control or owner. So whoever calls one of them, or keeps a pointer to it, holds a
// Watched pointer, which turns null when the object is deleted:
//
//     const Watched self(this);
//     owner->Send(message);
//     if (!self) return;
class CWatchable {
public:
    CWatchable(const CWatchable&) = delete;
    CWatchable& operator=(const CWatchable&) = delete;

protected:
    CWatchable() = default;
    ~CWatchable() { life_->isAlive = false; }

    bool IsBeingServed() const { return life_->servedCount > 0; }
    // From now on the object counts as deleted; `remains` is let go by the loop when nobody serves it any more.
    void Retire(std::shared_ptr<void> remains);

private:
    template <class T>
    friend class Watched;
    friend class CServing;

    struct Life {
        std::atomic<bool> isAlive{true};
        std::atomic<int> servedCount{0};
        std::shared_ptr<void> remains;
    };
    const std::shared_ptr<Life> life_ = std::make_shared<Life>();
};

template <class T>
class Watched {
public:
    Watched() = default;
    Watched(T* object) : object_(object), life_(object ? static_cast<const CWatchable*>(object)->life_ : nullptr) {}

    T* Get() const { return life_ && life_->isAlive ? object_ : nullptr; }
    operator T*() const { return Get(); }
    T* operator->() const { return Get(); }

private:
    T* object_ = nullptr;
    std::shared_ptr<const CWatchable::Life> life_;
};

// Marks an object whose code is on the call stack, for a scope.
class CServing {
public:
    explicit CServing(const CWatchable& object) : life_(object.life_) { ++life_->servedCount; }
    ~CServing();
    CServing(const CServing&) = delete;
    CServing& operator=(const CServing&) = delete;

private:
    const std::shared_ptr<CWatchable::Life> life_;
};

// Lets the object go in the loop's next pass, for what the running handler's callers may still use.
void DeleteLater(std::shared_ptr<void> object);

}  // namespace nfgui

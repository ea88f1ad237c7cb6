#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/threads/Event.h"

// Objects that several processes find by name. They vanish with their last holder, also when that one crashed, and
// creating one that exists attaches to it. Each user has names of its own, and the installed service
// shares its names with the administrator (RuntimeFolder).
namespace platform {

// Shared memory. A new section is all zero.
class CSharedSection {
public:
    CSharedSection() = default;
    ~CSharedSection() { Close(); }
    CSharedSection(const CSharedSection&) = delete;
    CSharedSection& operator=(const CSharedSection&) = delete;

    // An existing section keeps its size: check GetSize before trusting offsets found inside. A new one is given to
    // initialise before anybody else sees it.
    [[nodiscard]] bool Create(const std::string& name, size_t bytes,
                              const std::function<void(uint8_t* data)>& initialise = {});
    [[nodiscard]] bool Open(const std::string& name);  // false when nobody holds it
    void Close();

    uint8_t* GetData() const { return data_; }
    size_t GetSize() const { return size_; }
    bool WasCreated() const { return created_; }  // this call made it new

private:
    bool Map();

    uint8_t* data_ = nullptr;
    size_t size_ = 0;
    int fd_ = -1;
    bool created_ = false;
    std::string path_;
};

// A lock between processes. When its holder dies the next one gets it.
class CNamedMutex {
public:
    CNamedMutex();
    ~CNamedMutex();
    [[nodiscard]] bool Create(const std::string& name);
    void Close();  // not while another thread holds it
    bool IsOpen() const;
    bool Lock(uint32_t timeoutMs = kForever);  // recursive on one thread
    void Unlock();

private:
    struct State;
    std::unique_ptr<State> state_;
};

// An event between processes, auto or manual reset. Whoever made it first decides which.
class CNamedEvent {
public:
    CNamedEvent();
    ~CNamedEvent();
    [[nodiscard]] bool Create(const std::string& name, ResetMode mode = ResetMode::Auto);
    void Close();
    void Set();

    // --- Idle: no program switches these on ---
    bool IsOpen() const;
    void Reset();
    bool Wait(uint32_t timeoutMs = kForever);

private:
    struct State;
    std::unique_ptr<State> state_;
};

// Held by one holder at a time among those who share names, this process included: the single-instance lock of
// programs.
class CUniqueName {
public:
    CUniqueName() = default;
    ~CUniqueName() { Release(); }
    CUniqueName(const CUniqueName&) = delete;
    CUniqueName& operator=(const CUniqueName&) = delete;
    [[nodiscard]] bool Acquire(const std::string& name);
    void Release();
    bool IsHeld() const { return fd_ >= 0; }

private:
    int fd_ = -1;
    std::string path_;
};

}  // namespace platform

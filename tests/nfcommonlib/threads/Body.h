#pragma once

#include <functional>
#include <utility>

#include "nfcommonlib/threads/SimpleThread.h"

// A thread's body as a test writes it.
class CBody : public CSimpleThreadHandler {
public:
    explicit CBody(std::function<void(CSimpleThread&)> body) : body_(std::move(body)) {}
    void ThreadProc(CSimpleThread& thread) override { body_(thread); }

private:
    const std::function<void(CSimpleThread&)> body_;
};

#pragma once

#include <sys/resource.h>

// As long as it lives, the process gets no further file descriptor: for servers that run out of them.
class CNoDescriptors {
public:
    CNoDescriptors() {
        getrlimit(RLIMIT_NOFILE, &usual_);
        const rlimit none{.rlim_cur = 3, .rlim_max = usual_.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
    }
    ~CNoDescriptors() { setrlimit(RLIMIT_NOFILE, &usual_); }
    CNoDescriptors(const CNoDescriptors&) = delete;
    CNoDescriptors& operator=(const CNoDescriptors&) = delete;

private:
    rlimit usual_;
};

#include "platform/threads/InheritPriority.h"

#include <pthread.h>

namespace platform {
namespace {

void MakeAnew(pthread_mutex_t* mutex, int type) {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, type);
    pthread_mutexattr_setprotocol(&attributes, PTHREAD_PRIO_INHERIT);
    pthread_mutex_destroy(mutex);
    pthread_mutex_init(mutex, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

}  // namespace

void InheritPriority(std::mutex& mutex) {
    MakeAnew(mutex.native_handle(), PTHREAD_MUTEX_NORMAL);
}

void InheritPriority(std::recursive_mutex& mutex) {
    MakeAnew(mutex.native_handle(), PTHREAD_MUTEX_RECURSIVE);
}

}  // namespace platform

#include "bassstreaming/decoding/StreamLibrary.h"

#include <mutex>

#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/system/DynamicLibrary.h"

namespace bassstreaming {
namespace {

// Of one packet or cover picture, which are collected before they are read, for as long as a server goes on sending.
constexpr size_t kMostBytesAtOnce = 16 << 20;

// The other two libraries are found through the one that links them.
constexpr char kLibraryName[] = "libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR);

struct Loader {
    bool Load() {
        if (!file.Open(kLibraryName)) return false;
        bool isWhole = true;
#define STREAM_LIBRARY_FIND(name) isWhole &= Find(#name, functions.name);
        STREAM_LIBRARY_FUNCTIONS(STREAM_LIBRARY_FIND)
#undef STREAM_LIBRARY_FIND
        if (!isWhole) return false;
        functions.av_log_set_level(AV_LOG_QUIET);
        functions.av_max_alloc(kMostBytesAtOnce);
        return true;
    }

    template <class Function>
    bool Find(const char* name, Function& function) const {
        function = reinterpret_cast<Function>(file.Find(name));
        return function != nullptr;
    }

    std::mutex mutex;
    platform::CDynamicLibrary file;
    StreamLibrary functions;
    bool isLoaded = false;
};

}  // namespace

const StreamLibrary* AcquireStreamLibrary() {
    static CNeverDestroyed<Loader> instance;
    Loader& loader = instance.Get();
    const std::lock_guard guard(loader.mutex);
    if (!loader.isLoaded) loader.isLoaded = loader.Load();
    return loader.isLoaded ? &loader.functions : nullptr;
}

}  // namespace bassstreaming

// A library for MemoryModuleTest that imports from the other one.
extern "C" int Count();
extern "C" int CountTwice() {
    Count();
    return Count();
}

// A library for MemoryModuleTest. Its count shows whether it was loaded anew.
extern "C" int Count() {
    static int count = 0;
    return ++count;
}

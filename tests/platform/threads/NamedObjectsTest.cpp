#include <atomic>
#include <thread>

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/threads/Clock.h"
#include "platform/threads/NamedObjects.h"

namespace platform {
namespace {

// Unique to this run, so that parallel runs do not meet. Holds characters that no file name may have.
std::string Name(const char* name) {
    return "Global\\test/" + std::to_string(getpid()) + "/" + name;
}

TEST(NamedObjects, SectionVanishesWithItsLastHolder) {
    const std::string name = Name("section");
    CSharedSection first;
    EXPECT_FALSE(first.Open(name));
    ASSERT_TRUE(first.Create(name, 100, [](uint8_t* data) { data[1] = 7; }));
    EXPECT_TRUE(first.WasCreated());
    {
        CSharedSection second;
        ASSERT_TRUE(second.Create(name, 5000, [](uint8_t* data) { data[1] = 8; }));
        EXPECT_FALSE(second.WasCreated());
        EXPECT_EQ(second.GetSize(), 100u);
        EXPECT_EQ(second.GetData()[1], 7);
        second.GetData()[0] = 5;
    }
    EXPECT_EQ(first.GetData()[0], 5);
    CSharedSection third;
    ASSERT_TRUE(third.Open(name));
    first.Close();
    third.Close();
    EXPECT_FALSE(third.Open(name));
    ASSERT_TRUE(third.Create(name, 10));
    EXPECT_EQ(third.GetData()[0], 0);
}

TEST(NamedObjects, UniqueNameHasOneHolderAlsoInOneProcess) {
    CUniqueName first;
    CUniqueName second;
    ASSERT_TRUE(first.Acquire(Name("instance")));
    EXPECT_FALSE(second.Acquire(Name("instance")));
    EXPECT_TRUE(second.Acquire(Name("other")));
    first.Release();
    EXPECT_TRUE(second.Acquire(Name("instance")));
}

TEST(NamedObjects, MutexIsRecursiveAndTimed) {
    CNamedMutex mutex;
    ASSERT_TRUE(mutex.Create(Name("mutex")));
    EXPECT_TRUE(mutex.Lock());
    EXPECT_TRUE(mutex.Lock(0));
    mutex.Unlock();
    std::thread([&] {
        CNamedMutex other;
        ASSERT_TRUE(other.Create(Name("mutex")));
        EXPECT_FALSE(other.Lock(5));
        other.Unlock();  // not its own
        EXPECT_FALSE(other.Lock(5));
    }).join();
    mutex.Unlock();
    std::thread([&] {
        EXPECT_TRUE(mutex.Lock(5)) << "released";
        mutex.Unlock();
    }).join();
}

TEST(NamedObjects, EventResets) {
    CNamedEvent automatic;
    CNamedEvent manual;
    CNamedEvent sameManual;
    ASSERT_TRUE(automatic.Create(Name("auto")));
    ASSERT_TRUE(manual.Create(Name("manual"), ResetMode::Manual));
    ASSERT_TRUE(sameManual.Create(Name("manual"), ResetMode::Auto));
    EXPECT_FALSE(automatic.Wait(1));
    std::thread setter([&] {
        SleepMs(5);
        automatic.Set();
    });
    EXPECT_TRUE(automatic.Wait(10'000));
    setter.join();
    EXPECT_FALSE(automatic.Wait(0));
    manual.Set();
    EXPECT_TRUE(sameManual.Wait(0));
    EXPECT_TRUE(sameManual.Wait(0));
    sameManual.Reset();
    EXPECT_FALSE(manual.Wait(0));
}

TEST(NamedObjects, OtherFilesInTheirFolderAreLeftAlone) {
    const std::string path = RuntimeFolder() + "/" + std::to_string(getpid()) + ".request";
    ASSERT_TRUE(WriteWholeFile(path, "on"));
    CSharedSection section;
    EXPECT_TRUE(section.Create(Name("section"), 1000));
    EXPECT_EQ(ReadWholeFile(path), "on");
    EXPECT_TRUE(DeleteFile(path));
}

// The engine is killed while it holds everything; the next one must start as if it had never been.
TEST(NamedObjects, KilledHolderFreesEverything) {
    CNamedMutex mutex;  // also held here, so it survives with a dead owner
    ASSERT_TRUE(mutex.Create(Name("mutex")));
    CNamedEvent ready;
    ASSERT_TRUE(ready.Create(Name("ready")));

    const pid_t parent = getpid();
    const std::string section = Name("section");
    const std::string instance = Name("instance");
    const std::string mutexName = Name("mutex");
    const pid_t child = fork();
    if (child == 0) {
        CSharedSection childSection;
        CUniqueName childInstance;
        CNamedMutex childMutex;
        if (childSection.Create(section, 1000) && childInstance.Acquire(instance) && childMutex.Create(mutexName) &&
            childMutex.Lock() && childMutex.Lock()) {
            childSection.GetData()[0] = 1;
            ready.Set();
        }
        while (getppid() == parent) SleepMs(10);
        _exit(1);
    }
    ASSERT_TRUE(ready.Wait(10'000));
    CUniqueName own;
    EXPECT_FALSE(own.Acquire(instance));
    EXPECT_FALSE(mutex.Lock(1));
    {
        CSharedSection shared;
        EXPECT_TRUE(shared.Open(section));
    }

    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    EXPECT_TRUE(own.Acquire(instance));
    EXPECT_TRUE(mutex.Lock());
    mutex.Unlock();
    std::thread([&mutex] {
        EXPECT_TRUE(mutex.Lock(1000)) << "free again, though the dead holder had it twice";
        mutex.Unlock();
    }).join();
    CSharedSection shared;
    EXPECT_FALSE(shared.Open(section));
    ASSERT_TRUE(shared.Create(section, 10));
    EXPECT_TRUE(shared.WasCreated());
    EXPECT_EQ(shared.GetSize(), 10u);
    EXPECT_EQ(shared.GetData()[0], 0);
}

}  // namespace
}  // namespace platform

// The two programs as they are shipped, on a real X server.

#include "RunningEngine.h"
#include "newframeworklib/params/NfParameter.h"

namespace {

class WithFarview : public CRunningEngineTest {
protected:
    ~WithFarview() override {
        gui.Terminate(true);
        screen.Terminate(false);
        screen.Wait(kPatienceMs);
    }

    // Without a socket in /tmp, which the tests' networks would share.
    std::string StartScreen() {
        const char* const command =
            "exec Xvfb -displayfd 1 -screen 0 1280x800x24 -nolisten tcp -nolisten unix 2>/dev/null";
        std::string number;
        EXPECT_TRUE(screen.Start({.arguments = {"sh", "-c", command}, .captureOutput = true}));
        for (std::string more; !number.ends_with('\n') && screen.ReadOutput(more, 100);) number += more;
        EXPECT_NE(number, "") << "Xvfb did not start";
        return ":" + number.substr(0, number.find('\n'));
    }

    platform::CProcess screen, gui;
};

TEST_F(WithFarview, DesktopWindowAndPanelMenuConnectAndEndWhenAsked) {
    const std::string display = StartScreen();
    platform::CProcess& engine = Run();
    CNfTcpClient tree;
    ASSERT_TRUE(Connect(tree, engine, "Remote control"));
    const std::string port = "port=" + std::to_string(GetPrintedPort("Remote control"));
    const auto remotesBecome = [&](int count) {
        return Await([&] { return tree.FindParameterBySecondKey("status_num_remotes")->GetValue() == count; });
    };

    for (const char* const kind : {"SizeX=1280", "menu"}) {
        SCOPED_TRACE(kind);
        // SDL's connection to the desktop bus loses a block of memory.
        ASSERT_TRUE(gui.Start({.arguments = {FARVIEW_PROGRAM, "host=127.0.0.1", port, kind},
                               .environment = {"DISPLAY=" + display, "HOME=" + folder_, "XDG_DATA_HOME=" + folder_,
                                               "LSAN_OPTIONS=detect_leaks=0"}}));
        ASSERT_TRUE(remotesBecome(2));
        EXPECT_FALSE(gui.Wait(2000));
        gui.Terminate(false);
        EXPECT_EQ(gui.Wait(kPatienceMs), 0);
        ASSERT_TRUE(remotesBecome(1));
    }
    Stop(engine);
}

}  // namespace

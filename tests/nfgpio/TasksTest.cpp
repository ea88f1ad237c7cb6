#include <gmock/gmock.h>

#include "GpioBench.h"
#include "nftcpweb/WebTools.h"
#include "platform/text/TextCodec.h"
#include "support/WaitUntil.h"

using testing::HasSubstr;

namespace {

class Tasks : public CGpioBench {
protected:
    nfgpio::CNfTaskMgr& Manager() { return *Engine().gpio.GetTaskManager(); }
    std::string Run(const char* name, bool isQueued = false) {
        std::string result;
        const bool isDone = Manager().DoTaskByName(name, result, isQueued);
        EXPECT_EQ(isDone, result == "OK" || result == "Started");
        return result;
    }
};

TEST_F(Tasks, StepsRunInOrderUntilOneIsFaulty) {
    WriteTask("Inner", "set mode Auto");
    const struct {
        const char *steps, *result, *done;
    } cases[] = {
        {"set /CVX/proc/name Radio  One=1;wait 5;trigger wake a b;PRESET proc Night 2;task inner;log 100%s;set "
         "presetname Day",
         "OK", "name=Radio  One=1 wake!a b Night 2 mode=7 Day"},
        {"set /CVX/proc/name K\u00F6ln", "OK", "name=K\xF6ln"},
        {"set play On;jump;set play Off", "Step 2: unknown step \"jump\"", "play=1"},
        {"set mode 3", "Step 1: \"3\" is no value of \"mode\"", ""},
        {"set password sesame", "Step 1: \"password\" cannot be set", ""},
        {"set dead 1", "Step 1: \"dead\" cannot be set", ""},
        {"set hidden 1", "Step 1: no parameter \"hidden\"", ""},
        {"trigger play", "Step 1: no command \"play\"", ""},
        {"preset proc Noon", "Step 1: cannot load the preset \"Noon\"", ""},
        {"wait 60001", "Step 1: a wait takes 0 to 60000 ms", ""},
        {"task ../tasks/Inner", "Step 1: cannot read the task \"../tasks/Inner\"", ""},
        {"trigger wake;task test;task test", "Step 2: Step 2: Step 2: Step 2: tasks are nested more than 4 deep",
         "wake! wake! wake! wake!"},
    };
    for (const auto& c : cases) {
        WriteTask("Test", c.steps);
        EXPECT_EQ(Run("test"), c.result);
        EXPECT_EQ(Engine().Step(), c.done) << c.steps;
    }
    ASSERT_TRUE(platform::WriteWholeFile("tasks/Test.task", "[Task]\r\nstep1=trigger wake\r\nstep3=trigger wake\r\n"));
    EXPECT_EQ(Run("test") + Engine().Step(), "Step 2: missing");
    EXPECT_EQ(Run("other"), "No such task");
}

TEST_F(Tasks, OneThatWaitsHoldsUpNoContactAndNoStop) {
    WriteTask("Slow", "set name begun;wait 60000;set name ended");
    Engine().Set("gpi_A_action_sel=play;gpi_A_state1=on;gpi_enable=1");
    EXPECT_EQ(Run("slow", true), "Started");
    ASSERT_TRUE(WaitUntil([&] { return Engine().Step() == "name=begun"; }));
    Engine().gpio.SetLocalGpiBits(0xFE);
    EXPECT_EQ(Engine().Step(), "play=1");
    int queued = 0;
    while (queued < 1000 && Run("slow", true) == "Started") ++queued;
    EXPECT_EQ(queued, 64);
    Engine().gpio.Shutdown();
    EXPECT_THAT(Manager().GetLastRun("Slow"), testing::EndsWith(": stopped"));
    EXPECT_EQ(Engine()["name"].GetValueText(), "begun");
}

TEST_F(Tasks, PageStoresRunsAndDeletesOnlyWithItsToken) {
    ASSERT_TRUE(Engine().http.Init({.port = 0, .objectMgr = &Engine().tree}));
    const int port = Engine().http.GetPort();
    const auto post = [port](const std::string& form) {
        return Exchange(port, "POST /task_scripts HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Length: " +
                                  std::to_string(form.size()) + "\r\n\r\n" + form);
    };
    const std::string page = Get(port, "/task_scripts").body, mark = "\"token\" value=\"";
    const std::string token = "&token=" + CutAtChar(page.substr(page.find(mark) + mark.size()), '"');
    const std::string store =
        "action=Store&script=" + UrlEncode("[Task]\r\nstep1=set name </textarea>+1 KL\u00CD\u010C") + "&name=";

    EXPECT_EQ(post(store + "News").status, 403);
    EXPECT_EQ(post(store + "News" + token + "0").status, 403);
    EXPECT_THAT(post(store + "..%5Cx" + token).body, HasSubstr("Error"));
    EXPECT_EQ(Manager().GetTaskCount(), 0);
    EXPECT_FALSE(platform::FileExists("x.task"));

    EXPECT_THAT(post(store + "Late+News" + token).body, HasSubstr("Stored"));
    const std::string editor = post("action=Edit&name=late+news" + token).body;
    EXPECT_THAT(editor, HasSubstr("[Task]\r\nstep1=set name &#60;/textarea&#62;+1 KL\xCD&#268;"));
    EXPECT_EQ(FindPageErrors(editor), "");
    post("action=Run&name=Late+News" + token);
    EXPECT_TRUE(WaitUntil(
        [&] { return platform::Utf8FromText(Engine()["name"].GetValueText()) == "</textarea>+1 KL\u00CD\u010C"; }));
    post("action=Delete&name=Late+News" + token);
    EXPECT_EQ(Manager().GetTaskCount(), 0);
}

}  // namespace

#include <string>
#include <utility>

#include <gtest/gtest.h>

#include "corvex/input/SilenceStation.h"

namespace {

// What is heard from which second on. While something stands in, its state follows, and once the seconds of silence
// that the operator is told.
std::string Listen(const SilenceStory& story) {
    constexpr int kStepsPerS = CSilenceStation::kStepsPerS, kTickStep = 9, kLengthS = 90;
    constexpr const char* kStates[] = {"", " Backup", " Stream", " Playback", " Silence"};
    CSilenceStation station(kTickStep);
    std::string tale, last;
    CSilenceRule::State state = CSilenceRule::kMain;
    for (int second = 0; second < kLengthS; ++second) {
        for (const SilenceEvent& event : story) {
            if (event.atS == second) (void)station.Happen(event);
        }
        // Just before the rule is asked again: what it has decided is heard a second after what happened.
        for (int step = 0; step < kTickStep; ++step) station.PlayStep();
        const CSilenceRule::Decision decision = station.GetDecision();
        const std::string now =
            (station.IsAirHeard() ? SilenceEvent::kSources[station.GetSourceOnAir()] : std::string("-")) +
            kStates[decision.state];
        if (now != last) tale += (tale.empty() ? "" : ", " + std::to_string(second) + " ") + now;
        if (std::exchange(state, decision.state) != decision.state && decision.state != CSilenceRule::kMain) {
            tale += FormatString("(%.0f)", decision.silentS);
        }
        last = now;
        for (int step = kTickStep; step < kStepsPerS; ++step) station.PlayStep();
    }
    return tale;
}

}  // namespace

// T is 10 s and R 5 s, and all sources but the sender sound, unless the story says otherwise.
TEST(SilenceRule, PlaysItsStories) {
    static constexpr struct {
        const char *what, *story, *heard;
    } kStories[] = {
        // --- The programme is what the operator has chosen ---
        {"A cover is heard from its first sound to its last, and silence replaces nothing while T is off",
         "T 0, backup in2, 10 sender sounds, 20 sender gone, 30 in1 silent", "in1, 10 sender, 20 in1, 30 -"},
        {"A standby stream steps in for the primary one, which has to prove itself",
         "primary on, secondary standby, 20 primary gone, 40 primary sounds, 41 primary gone, 50 primary sounds",
         "in1, 2 primary, 20 in1, 23 secondary, 58 primary"},
        {"also for a silent one", "primary on, secondary standby, 20 primary silent",
         "in1, 2 primary, 20 -, 30 in1, 33 secondary"},
        {"which has to prove itself when the primary one fails again",
         "auto-play on, secondary standby, 10 in1 gone, 13 primary on, 63 primary gone, 68 script main in2",
         "in1, 10 -, 15 primary, 63 -, 65 music Playback(55), 69 in2, 72 secondary"},
        {"and stays above the backup", "primary on, secondary standby, backup in2, 16 in1 gone, 20 primary gone",
         "in1, 2 primary, 20 -, 23 secondary, 30 secondary Stream(10)"},
        {"A cover that fell silent is heard at once when it comes anew",
         "primary on, 10 primary silent, 30 primary gone, 40 primary sounds",
         "in1, 2 primary, 10 -, 20 in1, 42 primary"},
        {"Without an input, a stream that gave up is missed",
         "main off, primary on, auto-play on, 20 script primary off", "-, 2 primary, 20 -, 30 music Playback(10)"},
        {"one that the operator has switched off isn't", "main off, primary on, auto-play on, 20 primary off",
         "-, 2 primary, 20 -"},
        {"A sender that was heard is missed", "main off, auto-play on, 20 sender sounds, 40 sender gone",
         "-, 20 sender, 40 -, 50 music Playback(10)"},
        {"also if the input was switched off below it", "10 sender sounds, 20 main off, 40 sender gone",
         "in1, 10 sender, 40 -, 50 - Silence(10)"},
        {"until the operator chooses",
         "main off, auto-play on, 20 sender sounds, 40 sender gone, 45 main in2, 50 main off",
         "-, 20 sender, 40 -, 45 in2, 50 -"},
        {"With nothing chosen there is nothing to miss", "main off, auto-play on", "-"},

        // --- After a start ---
        {"What stood in before does so again at once", "auto-play on, 10 in1 gone, 30 engine restart, 60 in1 sounds",
         "in1, 10 -, 20 music Playback(10), 30 -, 31 - Silence(11), 33 music Playback(13), 65 in1"},
        {"also the backup", "backup in2, 10 in1 gone, 30 engine restart, 60 in1 sounds",
         "in1, 10 -, 20 in2 Backup(10), 30 -, 31 in2 Backup(11), 65 in1"},
        {"and a standby stream", "secondary standby, 10 in1 gone, 30 engine restart",
         "in1, 10 -, 20 secondary Stream(10), 30 -, 31 - Silence(11), 34 secondary Stream(14)"},
        {"The programme comes first if it sounds by then", "backup in2, 10 in1 gone, 30 in1 sounds, 31 engine restart",
         "in1, 10 -, 20 in2 Backup(10), 31 in1, 32 in1 Silence(11), 36 in1"},
        {"A healthy station has its whole patience", "backup in2, 20 engine restart, 20 in1 silent",
         "in1, 20 -, 30 in2 Backup(10)"},

        // --- The air is silent for T ---
        {"The backup steps in after T, and the programme returns after R",
         "backup in2, 10 in1 silent, 19 in1 sounds, 20 in1 silent, 50 in1 sounds",
         "in1, 10 -, 19 in1, 20 -, 30 in2 Backup(10), 55 in1"},
        {"A click takes nothing from T but itself", "backup in2, 20 in1 clicks, 27 in1 silent",
         "in1, 20 -, 36 in2 Backup(10)"},
        {"The input itself is no backup", "backup in2, 10 in1 gone, 30 backup in1",
         "in1, 10 -, 20 in2 Backup(10), 31 - Silence(21)"},
        {"A stand-in that sounded for a moment gives no new T", "backup in2, auto-play on, 10 in1 gone, 21 in2 gone",
         "in1, 10 -, 20 in2 Backup(10), 21 - Backup, 22 music Playback(12)"},
        {"one that sounded for longer does", "backup in2, auto-play on, 10 in1 gone, 23 in2 gone",
         "in1, 10 -, 20 in2 Backup(10), 23 - Backup, 33 music Playback(23)"},
        {"A studio that died below a show is not waited for after it",
         "backup in2, 5 sender sounds, 10 in1 gone, 30 sender gone", "in1, 5 sender, 30 -, 32 in2 Backup(22)"},
        {"Music that falls silent goes on with its next title, whoever sounds",
         "auto-play on, backup in2, in2 gone, 10 in1 gone, 30 music silent-title, 38 in2 sounds",
         "in1, 10 -, 20 music Playback(10), 30 - Playback, 40 music Playback, 43 in2 Backup(33)"},
        {"and gives way if that is silent too",
         "auto-play on, backup in2, in2 gone, 10 in1 gone, 30 music silent, 38 in2 sounds",
         "in1, 10 -, 20 music Playback(10), 30 - Playback, 41 in2 Backup(31)"},
        {"the operator's music as well", "music on, 20 music silent-title, 40 music silent",
         "music, 20 -, 30 music, 40 -, 51 in1"},
        {"When all titles are silent, one after the other is tried", "auto-play on, music silent, 10 in1 gone",
         "in1, 10 -, 20 - Playback(10)"},
        {"Music that begins with silence gets its time", "auto-play on, music begins-late, 10 in1 gone",
         "in1, 10 -, 20 - Playback(10), 25 music Playback"},
        {"When the disk is gone, there is no music", "auto-play on, 10 in1 gone, 30 music gone",
         "in1, 10 -, 20 music Playback(10), 30 - Playback, 31 - Silence(21)"},
        {"Stand-ins are taken in their order",
         "auto-play on, backup in2, secondary standby, 10 in1 gone, 30 in2 gone, 50 secondary gone",
         "in1, 10 -, 20 in2 Backup(10), 30 - Backup, 40 secondary Stream(30), 50 - Stream, 52 music Playback(42)"},
        {"A silent standby stream does not cover it when it returns",
         "backup in2, secondary standby, 7 primary silent, 10 in1 gone, 27 primary on, 32 in1 sounds, 32 secondary "
         "silent",
         "in1, 10 -, 20 in2 Backup(10), 37 in1"},
        {"The programme comes first",
         "auto-play on, backup in2, in2 gone, 10 in1 gone, 30 music silent, 38 in1 sounds, 38 in2 sounds",
         "in1, 10 -, 20 music Playback(10), 30 - Playback, 41 in1 Silence(11), 43 in1"},
        {"also a stream",
         "primary on, auto-play on, backup in2, in2 gone, 10 in1 gone, 10 primary silent, 30 music silent, 38 primary "
         "sounds, 38 in2 sounds",
         "in1, 2 primary, 10 -, 20 music Playback(10), 30 - Playback, 41 primary Silence(11), 43 primary"},
        {"When nobody sounds, the first that does is taken", "backup in2, in2 gone, 10 in1 gone, 28 in2 sounds",
         "in1, 10 -, 20 - Silence(10), 29 in2 Backup(19)"},
        {"and the programme heard at once", "primary on, 10 in1 gone, 10 primary silent, 28 primary sounds",
         "in1, 2 primary, 10 -, 20 - Silence(10), 28 primary Silence, 33 primary"},
        {"also one that was taken off the air before",
         "primary on, 10 primary silent, 30 in1 silent, 50 primary sounds",
         "in1, 2 primary, 10 -, 20 in1, 30 -, 40 - Silence(10), 51 primary Silence, 55 primary"},
        {"and the input after its backup", "backup in2, 10 in1 gone, 30 in2 gone, 50 in1 sounds",
         "in1, 10 -, 20 in2 Backup(10), 30 - Backup, 40 - Silence(30), 50 in1 Silence, 55 in1"},
        {"A standby stream is called early enough to come before music", "auto-play on, secondary standby, 10 in1 gone",
         "in1, 10 -, 20 secondary Stream(10)"},
        {"also with the shortest T", "T 5, auto-play on, secondary standby, 10 in1 gone",
         "in1, 10 -, 15 secondary Stream(5)"},
        {"also when a script has switched the input off meanwhile",
         "backup in2, secondary standby, 10 in1 gone, 30 script main off, 50 in2 gone",
         "in1, 10 -, 20 in2 Backup(10), 50 - Backup, 60 secondary Stream(50)"},
        {"It is not connected while T is off", "T 0, secondary standby, 10 in1 silent, 30 script secondary on",
         "in1, 10 -, 32 secondary"},
        {"nor while the backup sounds", "backup in2, secondary standby, 10 in1 gone, 40 script secondary on",
         "in1, 10 -, 20 in2 Backup(10), 48 secondary"},
        {"nor taken before it sounds", "secondary standby, 16 in1 silent, 50 sender sounds, 62 sender gone",
         "in1, 16 -, 26 secondary Stream(10), 50 sender Stream, 55 sender, 62 -, 64 - Silence(48), 67 secondary "
         "Stream(51)"},
        {"When it ends, the studio may have returned",
         "secondary standby, 10 in1 gone, 30 in1 sounds, 31 secondary gone",
         "in1, 10 -, 20 secondary Stream(10), 31 in1 Stream, 35 in1"},
        {"Music that a silent sender covers plays on", "auto-play on, 10 in1 gone, 30 sender sounds, 33 sender silent",
         "in1, 10 -, 20 music Playback(10), 30 sender Playback, 33 - Playback, 43 music Playback"},
        {"The alarm rises also while something covers the silence",
         "primary on, secondary standby, 20 in1 gone, 20 primary gone",
         "in1, 2 primary, 20 -, 23 secondary, 30 secondary Stream(10)"},
        {"and tells of this silence only",
         "secondary standby, secondary gone, 10 in1 gone, 40 in1 sounds, 46 secondary sounds, 46 primary on, 60 "
         "primary gone, 60 in1 gone",
         "in1, 10 -, 20 - Silence(10), 40 in1 Silence, 45 in1, 48 primary, 60 -, 63 secondary, 70 secondary "
         "Stream(10)"},
        {"and ends after R, with pauses for breath",
         "backup in2, 10 in1 silent, 30 in1 sounds, 33 in1 silent, 34 in1 sounds",
         "in1, 10 -, 20 in2 Backup(10), 36 in1"},
        {"but none above 2 s", "backup in2, 10 in1 silent, 30 in1 sounds, 33 in1 silent, 36 in1 sounds",
         "in1, 10 -, 20 in2 Backup(10), 41 in1"},

        // --- Whoever ranks higher displaces a stand-in when its sound has lasted ---
        {"Backup over music",
         "auto-play on, backup in2, in2 gone, 10 in1 gone, 30 in2 sounds, 32 in2 gone, 50 in2 sounds",
         "in1, 10 -, 20 music Playback(10), 55 in2 Backup(45)"},
        {"Stream over music, backup over stream",
         "auto-play on, backup in2, in2 gone, secondary standby, secondary gone, 10 in1 gone, 30 secondary sounds, 50 "
         "in2 sounds",
         "in1, 10 -, 20 music Playback(10), 38 secondary Stream(28), 55 in2 Backup(45)"},
        {"Not stream over backup", "backup in2, secondary standby, 10 in1 gone, 20 secondary gone, 30 secondary sounds",
         "in1, 10 -, 20 in2 Backup(10)"},
        {"A sender is heard at once, and again after it was silent",
         "auto-play on, 10 in1 gone, 30 sender sounds, 32 sender silent, 50 sender gone, 60 sender sounds",
         "in1, 10 -, 20 music Playback(10), 30 sender Playback, 32 - Playback, 42 music Playback, 60 sender Playback, "
         "65 sender"},
        {"also if it connects in silence", "backup in2, 5 sender silent, 10 in1 gone, 40 sender sounds",
         "in1, 10 -, 20 in2 Backup(10), 40 sender Backup, 45 sender"},
        {"A show stays when a better stand-in is ready below it",
         "auto-play on, secondary standby, secondary gone, 10 in1 gone, 30 secondary sounds, 34 sender sounds, 50 "
         "sender gone",
         "in1, 10 -, 20 music Playback(10), 34 sender Playback, 39 sender, 50 -, 52 music Playback(42), 60 secondary "
         "Stream(10)"},

        // --- The operator is obeyed at once ---
        {"His input is heard, and has T", "backup in2, in3 gone, 10 in1 gone, 30 main in3",
         "in1, 10 -, 20 in2 Backup(10), 30 - Backup, 31 -, 41 in2 Backup(10)"},
        {"A sounding cover stays above it", "10 sender sounds, 20 main in2", "in1, 10 sender"},
        {"also when he chooses none", "main off, sender sounds", "sender"},
        {"also in a silence", "backup in2, in3 gone, 10 in1 gone, 17 main in3", "in1, 10 -, 28 in2 Backup(10)"},
        {"Silent covers leave it alone", "primary on, 10 primary silent, 15 main in2", "in1, 2 primary, 10 -, 16 in2"},
        {"His music has T when it is silent", "music silent, 20 music on", "in1, 20 -, 31 in1"},
        {"also above a stand-in", "secondary standby, music silent, 10 in1 gone, 30 music on",
         "in1, 10 -, 20 secondary Stream(10), 30 - Stream, 41 secondary Stream"},
        {"and then has to prove itself",
         "auto-play on, secondary silent, 5 secondary on, 10 in1 gone, 50 secondary sounds",
         "in1, 10 -, 20 music Playback(10), 55 secondary"},
        {"His music replaces the backup", "backup in2, 10 in1 gone, 30 music on",
         "in1, 10 -, 20 in2 Backup(10), 30 music Backup, 31 music"},
        {"so does another backup", "backup in2, 10 in1 gone, 30 backup in3",
         "in1, 10 -, 20 in2 Backup(10), 31 in3 Backup"},
        {"and a first one", "10 in1 gone, 30 backup in2", "in1, 10 -, 20 - Silence(10), 31 in2 Backup(21)"},
        {"also after a show", "sender sounds, in1 gone, 30 sender gone, 50 backup in2",
         "sender, 30 -, 32 - Silence(32), 51 in2 Backup(51)"},
        {"He stops what stands in", "auto-play on, 10 in1 gone, 30 auto-play off",
         "in1, 10 -, 20 music Playback(10), 31 - Silence(21)"},
        {"or all of it", "auto-play on, 10 in1 gone, 30 T 0", "in1, 10 -, 20 music Playback(10), 31 -"},
        {"Music that he has stopped isn't started again before the programme was back",
         "auto-play on, 10 in1 gone, 30 music off, 50 in1 sounds, 60 in1 gone",
         "in1, 10 -, 20 music Playback(10), 31 - Silence(21), 50 in1 Silence, 55 in1, 60 -, 70 music Playback(10)"},
        {"He ends the night's music and begins", "auto-play on, music on, in1 gone, 30 music off, 31 in1 sounds",
         "music, 30 -, 31 in1"},
        {"or does not, and music stands in", "auto-play on, music on, 10 in1 gone, 30 music off",
         "music, 30 -, 40 - Silence(10), 41 music Playback(11)"},

        // --- What others change takes nothing off the air that sounds ---
        {"Another input has to be heard first", "backup in2, in3 gone, 10 in1 gone, 30 script main in3, 50 in3 sounds",
         "in1, 10 -, 20 in2 Backup(10), 55 in3"},
        {"and is all that counts then", "secondary standby, in3 gone, 10 in1 gone, 21 script main in3, 22 in1 sounds",
         "in1, 10 -, 20 secondary Stream(10)"},
        {"but has T if the studio is alive", "backup in2, in3 gone, 20 script main in3",
         "in1, 20 -, 30 in2 Backup(10)"},
        {"A show begins on the stream that stands in", "secondary standby, 10 in1 gone, 30 script secondary on",
         "in1, 10 -, 20 secondary Stream(10), 31 secondary"},
        {"One more stand-in need not wait", "backup in2, 10 in1 gone, 30 script auto-play on, 50 in2 gone",
         "in1, 10 -, 20 in2 Backup(10), 50 - Backup, 60 music Playback(50)"},
        {"also if nobody watched until then",
         "T 0, secondary standby, primary on, in1 gone, 10 primary gone, 30 script auto-play on, 30 script T 10, 50 "
         "secondary gone",
         "-, 2 primary, 10 secondary, 40 secondary Stream(10), 50 - Stream, 52 music Playback(22)"},
        {"Another backup is for the next time",
         "backup in2, 10 in1 gone, 30 script backup in3, 50 in1 sounds, 60 in1 gone",
         "in1, 10 -, 20 in2 Backup(10), 55 in1, 60 -, 70 in3 Backup(10)"},
        {"also in a pause of the old one",
         "backup in2, 10 in1 gone, 30 in2 silent, 32 script backup off, 35 in2 sounds",
         "in1, 10 -, 20 in2 Backup(10), 30 - Backup, 35 in2 Backup"},
        {"which is not taken again after a longer silence",
         "backup in2, 10 in1 gone, 30 script backup off, 40 in2 silent, 60 in2 sounds",
         "in1, 10 -, 20 in2 Backup(10), 40 - Backup, 50 - Silence(40)"},
        {"\"Play\" is off when it is back, if only the stand-in had switched it on",
         "auto-play on, 10 in1 gone, 30 script music off, 50 in1 sounds", "in1, 10 -, 20 music Playback(10), 55 in1"},
        {"With T off, what stands in stays, and nothing comes after it",
         "auto-play on, backup in2, 10 in1 gone, 30 script T 0, 40 in2 gone, 60 in1 sounds",
         "in1, 10 -, 20 in2 Backup(10), 40 - Backup, 65 in1"},
        {"A stream has to prove itself",
         "auto-play on, primary silent, 10 in1 gone, 30 script primary on, 45 primary sounds",
         "in1, 10 -, 20 music Playback(10), 50 primary"},
        {"and its standby stream waits for it", "backup in2, secondary standby, 10 in1 gone, 22 script primary on",
         "in1, 10 -, 20 in2 Backup(10), 30 primary"},
        {"Music that they start in the second of the change is heard",
         "secondary standby, 10 in1 gone, 20 script music on", "in1, 10 -, 20 music Stream(10), 21 music"},
        {"Music that stands in becomes the programme, also in a silent title",
         "auto-play on, 10 in1 gone, 30 music silent, 32 script music off, 32 script music on, 34 music sounds, 50 in1 "
         "sounds",
         "in1, 10 -, 20 music Playback(10), 30 - Playback, 34 music Playback, 39 music"},
        {"What they switch off stays until the programme is back",
         "auto-play on, 10 in1 gone, 30 script auto-play off, 30 script T 0, 30 script main off, 50 script main in1, "
         "60 in1 sounds, 70 in1 gone",
         "in1, 10 -, 20 music Playback(10), 65 in1, 70 -"},
    };
    for (const auto& row : kStories)
        EXPECT_EQ(Listen(ReadSilenceStory(row.story)), row.heard) << row.what << "\n" << row.story;
}

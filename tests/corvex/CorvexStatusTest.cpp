#include <gtest/gtest.h>

#include "corvex/CorvexStatus.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace {

// Half a day in the life of an engine. Each part lasts so many ticks of the timer.
TEST(CorvexStatus, TellsWhetherCompositeGoesOut) {
    CNfBuilder tree;
    CNfBuilderContext context;
    context.instance = context.core = 0;
    context.instanceTitle = MakeTitle("Corvex");
    context.coreTitle = MakeTitle("io");
    tree.SetContext(context);
    CCorvexStatus status;
    status.Declare(tree);
    tree.usesVisualisation = false;
    tree.Finalize();

    struct Part {
        const char* name;
        int ticks;
        bool hasProgramme, hasComposite;
        int lateBlocks;
        int alarms;  // in how many of the ticks
        const char* composite;
        int rate;
    };
    const Part parts[] = {
        {"no sound card yet", 40, false, false, 0, 0, "Off", 0},
        {"first programme", 1, true, false, 0, 0, "OK", 48000},
        {"on the air", 40, true, true, 0, 0, "OK", 48000},
        {"late once", 4, true, true, 1, 0, "Late (1)", 48000},
        {"last composite before the card stops", 1, true, false, 1, 0, "Late (1)", 48000},
        {"card stopped", 100000, false, false, 1, 0, "Off", 0},
        {"back", 1, true, false, 1, 0, "Late (1)", 48000},
        {"on the air again", 40, true, true, 1, 0, "Late (1)", 48000},
        {"generator stopped", 20, true, false, 1, 9, "Off", 48000},
        {"healed", 4, true, true, 1, 0, "Late (1)", 48000},
    };
    CCorvexStatus::Figures figures;
    platform::TickMs now = 0xFFFFF000;
    for (const Part& part : parts) {
        figures.lateBlocks = part.lateBlocks;
        int alarms = 0;
        for (int tick = 0; tick < part.ticks; ++tick, now += 250) {
            if (part.hasProgramme) figures.frames += 12000;
            if (part.hasComposite) figures.compositeSamples += 48000;
            status.Update(figures, now);
            alarms += tree.FindParameter(0, 0, "alarm_mpx_output")->GetValue();
        }
        EXPECT_EQ(alarms, part.alarms) << part.name;
        EXPECT_EQ(tree.FindParameter(0, 0, "status_composite")->GetValueText(), part.composite) << part.name;
        EXPECT_EQ(tree.FindParameter(0, 0, "status_input_rate")->GetValue(), part.rate) << part.name;
    }
}

}  // namespace

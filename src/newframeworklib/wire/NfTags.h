#pragma once

// Item numbers of the serialised forms. Both ends of the remote link are built from this page; a number that has been
// used keeps its meaning. Forms are runs of their own: equal numbers in two of them have nothing to do with each other.

namespace NfTitleTag {
enum : int { Variant = 600, Value1 = 601, Value2 = 602, Identifier = 603, Second = 604 };
}

namespace NfParamTag {
enum : int {
    LinkMaster = 1,
    Index = 2,
    ControlType = 3,
    Instance = 4,
    Core = 5,
    DataType = 6,
    MinValue = 7,
    MaxValue = 8,
    Curve = 9,
    DefaultValue = 10,
    Scale = 11,
    Offset = 12,
    Value = 13,
    StoredValue = 14,
    Flags = 15,
    CurveArg = 16,
    VisListIndex = 17,
    Colour = 18,
    ExclusionBits = 19,
    Priority = 20,
    AccessBits = 21,
    UserMask = 22,
    Key = 23,
    LookupName = 24,
    GroupTitle = 25,
    Title = 26,
    Text = 27,
    StoredText = 28,
    SectionTitle = 29,
    MinWidth = 31,
    MinHeight = 32,
    ConfirmMode = 36,
    SizeHint = 37,
    EditStyle = 38,
    MaxTextLength = 39,
    ConfirmText = 40,
    ConfirmIcon = 41,
    OptionText = 42,
    HelpId = 43,
    HelpSubIndex = 44,
    DisplaySet = 45,
    GuiFlags = 46,
    Choice = 48,
    ValueTitle = 49,
    GrayCondition = 50,
    Members = 51,
    Members2 = 52,
    AuxBytes = 53,
    Translation = 54,
    Modified = 55,
    LineStyle = 56,
    Flags2 = 57,
};
}

namespace NfChoiceTag {  // and the title form
enum : int { Flags = 15, GrayCondition = 50 };
}

namespace NfGrayTag {
enum : int { Operator = 1, SourceIndex = 2, Value = 3, Expression = 4 };
}

// Values of many parameters, sent with a preset to load or save.
namespace NfValuesTag {
enum : int { Entry = 205, Index = 2, Value = 13, Text = 27 };
}

namespace NfPresetTag {
enum : int {
    Flags = 15,
    Title = 26,
    Id = 200,
    EntryName = 206,
    Extension = 207,
    SectionName = 208,
    Folder = 209,
    FileName = 211,
    Tags = 212,
    Description = 213,
    Author = 215,
    Entry = 220,
};
}

namespace NfCoreTag {
enum : int {
    Visibility = 1,
    Enable = 2,
    Instance = 4,
    Core = 5,
    Flags = 15,
    DisplayIndex = 21,
    Title = 26,
    PresetManagerId = 200,
};
}

namespace NfProductTag {
enum : int {
    Flags = 15,
    ParameterCount = 100,
    CoreCount = 101,
    InstanceCount = 102,
    MonitorBufferLimit = 107,
    ProductName = 605,
    HostName = 606,
    Version = 607,
    MainAdapter = 612,
    AudioAdapter = 613,
    ModelTitle = 614,
    UserName = 615,
    IdentityName = 617,
    Platform = 618,
    ProductCode = 620,
    Skin = 621,
    AudioOutBits = 622,
    MicrophoneBits = 623,
    MpxMonitor = 624,
    DisplayOptions = 625,
    FileRecorderCount = 626,
    MaxRemoteDisplays = 627,
    MinRemoteDisplays = 628,
    MaxLocalDisplays = 629,
    MinLocalDisplays = 630,
    MeterDelayLimit = 631,
    FrontPanelProcessorMask = 632,
    ProductInfoValue = 633,
    VisCount = 701,
};
}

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

namespace NfVisTag {
enum : int {
    Instance = 4,
    Core = 5,
    CategoryTitle = 25,
    Title = 26,
    Attribute = 704,
    HelpName = 712,
    FrontPanel = 713,
    Grid = 720,  // this and what follows: meters
    GridRanges = 721,
    GridCell = 722,
    HideDelay = 723,
};
}

namespace NfMeterTag {
enum : int {
    Time = 405,
    SourceCount = 406,
    Order = 407,  // its length; the indexes follow without tags
    Source = 408,
    ChangedValues = 409,
    Type = 410,  // to 420: inside a source
    Name = 411,
    GroupName = 412,
    HelpName = 413,
    Title = 414,
    GroupId = 415,
    SizeShare = 416,
    GapShare = 417,
    Flags = 418,
    Items = 419,
    Extension = 420,
    ChangedExtension = 421,
};
}

namespace NfGraphTag {
enum : int {
    TimeBase = 1241,  // to 1245: in the form of the manager
    TimeBaseIndex = 1242,
    Interval = 1243,
    Graph = 1244,
    VisNumber = 1245,
    Trace = 1246,  // from here on, and 1242: in the descriptor of a graph
    TraceIdentifier = 1247,
    TraceTitle = 1248,
    FinestLength = 1249,
    LevelCount = 1250,
    Ranges = 1251,
    LabelRow = 1252,
    LabelFormat = 1253,  // of the row before it
    TimeSteps = 1254,
    EnableKey = 1255,
    FillMissing = 1256,
};
}

namespace NfGradientTag {
enum : int {
    Brightness = 100,
    StripeFactor = 101,
    QuantisationLevels = 102,
    FinePositions = 103,
    Reversed = 104,
    Stop = 105,
    StopColour = 200,
    StopPosition = 201,
};
}

namespace NfDataSpectrumTag {
enum : int {
    ParameterCount = 590,
    Parameter = 591,
    Scheme = 592,
    FirstGradient = 100,  // this and what follows: inside a scheme
    SecondGradient = 101,
    Colour = 102,
};
}

namespace NfAudioTag {
enum : int {
    ListCount = 850,
    List = 851,  // its number; the count and the numbers of its sets follow without tags
    ListTitle = 852,
    ListFlags = 853,
    ListName = 854,
    Channel = 900,
    PlainSet = 1000,
    MpxSet = 1005,
    PreEmphSet = 1012,
    NrscSet = 1014,
};
}

namespace NfAudioSetTag {
enum : int {
    Title = 1001,
    Kind = 1002,
    Rate = 1003,
    Number = 1004,
    GroupTitle = 1006,
    Key = 1007,
    Flags = 1008,
    LinkedTo = 1009,
    ListNumber = 1010,
    ChannelCount = 1011,
    SetValue = 1013,
    Metadata = 1015,
    Delay = 1016,
    HelpId = 1017,
    RfOffset = 1018,
    RfShift = 1019,
    ReferenceKind = 1020,
};
}

namespace NfAudioChannelTag {
enum : int { Title = 901, OwnRate = 902, SetNumber = 903 };
}

namespace NfSourceTag {
enum : int {
    ListNumber = 981,
    Source = 982,
    Channel = 983,
    Name = 984,
    Device = 985,
    ChangeKind = 986,
    RemovedChannels = 987,
};
}

namespace NfHelpTag {
enum : int { Text = 991, Id = 992 };  // the id completes the pair
}

namespace NfBitmapTag {
enum : int { Id = 1101, Png = 1102 };
}

namespace NfPairTag {
enum : int { Key = 1000, Value = 1001 };
}

#include "stereogen/rds/text/RdsPtyNames.h"

const std::array<std::string_view, 32>& RdsPtyNames() {
    static constexpr std::array<std::string_view, 32> names = {"None",
                                                               "News",
                                                               "Current Affairs",
                                                               "Information",
                                                               "Sport",
                                                               "Education",
                                                               "Drama",
                                                               "Culture",
                                                               "Science",
                                                               "Varied",
                                                               "Pop Music",
                                                               "Rock Music",
                                                               "Easy Listening",
                                                               "Light Classical",
                                                               "Serious Classical",
                                                               "Other Music",
                                                               "Weather",
                                                               "Finance",
                                                               "Children's Programs",
                                                               "Social Affairs",
                                                               "Religion",
                                                               "Phone-In",
                                                               "Travel",
                                                               "Leisure",
                                                               "Jazz Music",
                                                               "Country Music",
                                                               "National Music",
                                                               "Oldies Music",
                                                               "Folk Music",
                                                               "Documentary",
                                                               "Alarm Test",
                                                               "Alarm!"};
    return names;
}

const std::array<std::string_view, 32>& RbdsPtyNames() {
    static constexpr std::array<std::string_view, 32> names = {
        "None",           "News",         "Information", "Sports",           "Talk",
        "Rock",           "Classic Rock", "Adult Hits",  "Soft Rock",        "Top 40",
        "Country",        "Oldies",       "Soft",        "Nostalgia",        "Jazz",
        "Classical",      "R&B",          "Soft R&B",    "Foreign Language", "Religious Music",
        "Religious Talk", "Personality",  "Public",      "College",          "Spanish Talk",
        "Spanish Music",  "Hip Hop",      "Unassigned",  "Unassigned",       "Weather",
        "Emergency Test", "Emergency!"};
    return names;
}

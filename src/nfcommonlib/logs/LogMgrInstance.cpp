#include "nfcommonlib/logs/LogMgrInstance.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <iterator>
#include <optional>
#include <set>
#include <tuple>
#include <utility>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/Format.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr int kIndent = 18;  // of continued lines, as wide as time and level
constexpr size_t kMaxFormatted = 512;
constexpr size_t kMinFreeBytes = 1024;
constexpr size_t kPieceBytes = 2048;
constexpr size_t kDayChars = 10;  // "2024-03-07"

// Between the lines the buffer holds records: a zero, the kind, the payload's length and the payload. The only kind is
// the local time of the next line, eight 16-bit words, which decides its file.
constexpr size_t kRecordHeaderBytes = 4;
constexpr size_t kDayPayloadBytes = 16;
constexpr char kDayRecord = 'I';

std::string_view LevelTag(int level) {
    static constexpr std::array<std::string_view, 9> kTags = {"EMRG", "ALRT", "CRIT", "EROR", "WARN",
                                                              "NTCE", "INFO", "DBUG", "TRCE"};
    return level >= 0 && level < static_cast<int>(kTags.size()) ? kTags[static_cast<size_t>(level)] : "N/A ";
}

using LinePrefix = std::array<char, 64>;

LinePrefix MakeLinePrefix(int level, const platform::SystemTime& time) {
    LinePrefix prefix;
    if (level == kLogContinuation) {
        platform::FormatBuffer(prefix.data(), prefix.size(), "%*s", kIndent, "");
    } else {
        platform::FormatBuffer(prefix.data(), prefix.size(), "%02i:%02i:%02i.%03i %s ", time.hour, time.minute,
                               time.second, time.milliseconds, LevelTag(level).data());
    }
    return prefix;
}

std::array<char, kRecordHeaderBytes + kDayPayloadBytes> MakeDayRecord(const platform::SystemTime& time) {
    std::array<char, kRecordHeaderBytes + kDayPayloadBytes> record = {0, kDayRecord, kDayPayloadBytes, 0};
    const std::array<int, 8> words = {time.year, time.month,  time.dayOfWeek, time.day,
                                      time.hour, time.minute, time.second,    time.milliseconds};
    for (size_t i = 0; i < words.size(); ++i) {
        record[kRecordHeaderBytes + 2 * i] = static_cast<char>(words[i]);
        record[kRecordHeaderBytes + 2 * i + 1] = static_cast<char>(words[i] >> 8);
    }
    return record;
}

// Collects one message on the stack and moves it into the buffer in as few pieces as it takes. Whoever adds more than
// one piece holds the lock in between, so that messages of several threads never mix. The text, but no record, also
// goes to the echo console, if there is one.
class CMessageWriter {
public:
    CMessageWriter(CFifo& fifo, const std::unique_ptr<CTcpConsole>& echo, CSimpleCritSec& mutex)
        : fifo_(fifo), echo_(echo), mutex_(mutex) {
        mutex_.Lock("Put");
    }
    ~CMessageWriter() {
        Flush();
        mutex_.Unlock();
    }

    void AddRecord(std::string_view record) {
        Flush();
        fifo_.Put(record.data(), static_cast<int>(record.size()));
    }
    void Add(char c) {
        if (used_ == piece_.size()) Flush();
        piece_[used_++] = c;
    }
    void Add(std::string_view text) {
        for (const char c : text) Add(c);
    }

private:
    void Flush() {
        if (used_ == 0) return;
        fifo_.Put(piece_.data(), static_cast<int>(used_));
        if (echo_) echo_->WriteRaw({piece_.data(), used_});
        used_ = 0;
    }

    CFifo& fifo_;
    const std::unique_ptr<CTcpConsole>& echo_;
    CSimpleCritSec& mutex_;
    std::array<char, kPieceBytes> piece_;
    size_t used_ = 0;
};

// Days since 1601; 0 when the calendar has no such day.
int64_t DayOf(const platform::SystemTime& date) {
    constexpr int64_t kFileTimePerDay = int64_t{24 * 3600} * 10'000'000;
    return platform::SystemTimeToFileTime(date) / kFileTimePerDay;
}

// Of a name that begins with "2024-03-07"; none for other names.
std::optional<int64_t> DayOfName(std::string_view datePart) {
    if (datePart.size() < kDayChars || datePart[4] != '-' || datePart[7] != '-') return {};
    platform::SystemTime date;
    const auto read = [&datePart](size_t at, size_t length, int& out) {
        const char* const end = datePart.data() + at + length;
        return std::from_chars(datePart.data() + at, end, out).ptr == end;
    };
    if (!read(0, 4, date.year) || !read(5, 2, date.month) || !read(8, 2, date.day)) return {};
    const int64_t day = DayOf(date);
    return day > 0 ? std::optional(day) : std::nullopt;
}

}  // namespace

CLogMgrInstance::CLogMgrInstance(CLogMgr& manager, const CLogMgrSettings& settings)
    : manager_(manager),
      settings_(settings),
      filePrefix_(MakeSafeFileName(settings.name)),
      startupLine_(std::string(MakeLinePrefix(kLogInfo, platform::LocalTimeNow()).data()) +
                   "------------- Startup - CLogMgrInstance::Init() ------------\n"),
      fifo_(settings.fifoBytes) {}

CLogMgrInstance::~CLogMgrInstance() {
    ReleaseThrottles();
}

void CLogMgrInstance::Logf(int level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Logv(level, format, arguments);
    va_end(arguments);
}

void CLogMgrInstance::Logv(int level, const char* format, va_list arguments, bool activate) {
    std::array<char, kMaxFormatted> buffer;
    platform::FormatBufferV(buffer.data(), buffer.size(), format, arguments);
    std::string_view text(buffer.data());
    if (!settings_.raw && text.ends_with('\n')) text.remove_suffix(1);
    Put(level, text, activate);
}

void CLogMgrInstance::Put(int level, std::string_view text, bool activate) {
    if (activate) active_ = true;
    const platform::SystemTime now = platform::LocalTimeNow();
    const auto lineEnds = static_cast<size_t>(std::count(text.begin(), text.end(), '\n'));
    const size_t needed = std::max(kMinFreeBytes, text.size() + lineEnds * kIndent + kMinFreeBytes / 2);
    {
        CMessageWriter writer(fifo_, echo_, bufferMutex_);
        if (static_cast<size_t>(fifo_.GetFree()) < needed) {
            ++lostMessages_;
            return;
        }
        const auto dayRecord = MakeDayRecord(now);
        writer.AddRecord({dayRecord.data(), dayRecord.size()});
        if (std::exchange(firstMessage_, false) && !settings_.raw) writer.Add(startupLine_);
        if (lostMessages_ > 0 && !settings_.raw) {
            std::array<char, 80> lost;
            platform::FormatBuffer(lost.data(), lost.size(), "%s%i messages lost, the log's buffer was full\n",
                                   MakeLinePrefix(kLogWarning, now).data(), lostMessages_);
            writer.Add(lost.data());
        }
        lostMessages_ = 0;
        if (!settings_.raw) writer.Add(MakeLinePrefix(level, now).data());
        for (const char c : platform::TextInWindows1252(text)) {
            if (c == '\0') continue;  // would begin a record
            writer.Add(c);
            for (int i = 0; c == '\n' && !settings_.raw && i < kIndent; ++i) writer.Add(' ');
        }
        if (!settings_.raw) writer.Add('\n');
    }
    if (!activate) return;
    if (synchronous_) {
        WriteOut();
    } else if (fifo_.GetUsed() > settings_.fifoBytes / 4 && !urgent_.exchange(true)) {
        manager_.Wake();
    }
}

void CLogMgrInstance::StartEchoConsole(int port) {
    auto echo = std::make_unique<CTcpConsole>();
    CTcpConsoleSettings settings;
    settings.name = settings_.name + manager_.GetConfig().suffix + " (log echo)";
    settings.basePort = port;
    echo->Start(settings);
    const CGrabSimpleCritSec guard(&bufferMutex_, "StartEchoConsole");
    echo_.swap(echo);
}

void CLogMgrInstance::WakeEchoConsole() {
    const CGrabSimpleCritSec guard(&bufferMutex_, "WakeEchoConsole");
    if (echo_) echo_->Wake();
}

void CLogMgrInstance::SetSynchronous(bool on) {
    const CGrabSimpleCritSec guard(&writerMutex_, "SetSynchronous");
    synchronous_ = on;
}

int CLogMgrInstance::WriteOut() {
    if (!active_) return 0;
    const CGrabSimpleCritSec guard(&writerMutex_, "WriteOut");
    writtenBytes_ = 0;
    std::array<char, 1024> piece;
    while (const int used = std::min(fifo_.GetUsed(), static_cast<int>(piece.size()))) {
        const int got = fifo_.Get(piece.data(), used);
        ParsePiece({piece.data(), static_cast<size_t>(got)});
    }
    file_.Close();
    return writtenBytes_;
}

void CLogMgrInstance::ParsePiece(std::string_view piece) {
    while (!piece.empty()) {
        if (record_.empty()) {
            const size_t length = std::min(piece.find('\0'), piece.size());
            AppendText(piece.substr(0, length));
            piece.remove_prefix(length);
            if (piece.empty()) return;
        }
        const size_t recordBytes = kRecordHeaderBytes + kDayPayloadBytes;
        const size_t missing = std::min(recordBytes - record_.size(), piece.size());
        record_ += piece.substr(0, missing);
        piece.remove_prefix(missing);
        if (record_.size() < recordBytes) return;
        const auto word = [this](size_t i) {
            return static_cast<uint8_t>(record_[kRecordHeaderBytes + 2 * i]) |
                   static_cast<uint8_t>(record_[kRecordHeaderBytes + 2 * i + 1]) << 8;
        };
        SetDay(word(0), word(1), word(3));
        record_.clear();
    }
}

void CLogMgrInstance::SetDay(int year, int month, int day) {
    if (day_.year == year && day_.month == month && day_.day == day) return;
    day_ = {.year = year, .month = month, .day = day};
    rollIndex_ = 0;
    file_.Close();
}

void CLogMgrInstance::AppendText(std::string_view text) {
    if (text.empty() || day_.year == 0) return;
    if (!file_.IsOpen() && !OpenFile()) return;
    if (file_.Write(AddCarriageReturns(text))) writtenBytes_ += static_cast<int>(text.size());
}

std::string CLogMgrInstance::FolderPath() const {
    return manager_.GetConfig().folder + filePrefix_ + manager_.GetConfig().suffix + " logs\\";
}

bool CLogMgrInstance::OpenFile() {
    const std::string folder = FolderPath();
    if (!platform::MakeFolders(folder)) return false;
    const std::string base =
        folder + platform::FormatText("%s%s_%04i-%02i-%02i", filePrefix_.c_str(), manager_.GetConfig().suffix.c_str(),
                                      day_.year, day_.month, day_.day);
    for (;; ++rollIndex_) {
        filePath_ = base + (rollIndex_ > 0 ? platform::FormatText("_#%02i", rollIndex_ + 1) : "") + settings_.extension;
        const auto info = platform::GetFileInfo(filePath_);
        if (!info || info->size < static_cast<uint64_t>(settings_.maxFileBytes)) break;
    }
    if (!file_.Open(filePath_, platform::CFile::Mode::Append)) return false;
    if (firstPath_.empty()) firstPath_ = filePath_;
    if (file_.GetSize() > 0) return true;
    const std::string header =
        settings_.customHeader
            ? settings_.headerText
            : platform::FormatText("// %04i-%02i-%02i %s %s log\r\n", day_.year, day_.month, day_.day,
                                   manager_.GetConfig().programName.c_str(), settings_.name.c_str());
    return file_.Write(header);
}

// A day's files grow longer names as they are rolled over: none, "_#02" ... "_#99", "_#100".
bool CLogMgrInstance::FoundFile::IsOlderThan(const FoundFile& other) const {
    const auto key = [](const std::string& name) {
        return std::tuple(std::string_view(name).substr(0, kDayChars), name.size(), std::string_view(name));
    };
    return key(datePart) < key(other.datePart);
}

std::vector<CLogMgrInstance::FoundFile> CLogMgrInstance::ScanFiles(const platform::SystemTime& today) {
    const std::string folder = FolderPath();
    const std::string pattern = filePrefix_ + "*" + settings_.extension;
    std::vector<FoundFile> files;
    std::set<int64_t> days;
    int64_t total = 0;
    for (const platform::FileInfo& info : platform::ListFolder(folder)) {
        if (info.isFolder || !WildcardMatchNoCase(pattern, info.name)) continue;
        const std::string datePart = info.name.substr(std::min(filePrefix_.size() + 1, info.name.size()));
        if (const auto day = DayOfName(datePart)) days.insert(*day);
        files.push_back({folder + info.name, datePart, info.size});
        total += static_cast<int64_t>(info.size);
    }
    std::sort(files.begin(), files.end(), [](const FoundFile& a, const FoundFile& b) { return a.IsOlderThan(b); });
    // A clock that jumps ahead makes all files old at once. So each stays until newer ones cover as many days.
    const auto isTooOld = [&](const FoundFile& file) {
        const auto day = DayOfName(file.datePart);
        return day && DayOf(today) - *day > settings_.keepDays &&
               std::distance(days.upper_bound(*day), days.end()) > settings_.keepDays;
    };
    std::erase_if(files, [&](const FoundFile& file) {
        const bool isTooMuch = total > settings_.maxTotalMiB * kBytesPerMiB;
        if (!(isTooMuch || isTooOld(file)) || !DeleteOldFile(file)) return false;
        total -= static_cast<int64_t>(file.size);
        return true;
    });
    return files;
}

// The file that tells how this run began stays: a clock that was not set yet has made it the oldest of all.
bool CLogMgrInstance::DeleteOldFile(const FoundFile& file) {
    const CGrabSimpleCritSec guard(&writerMutex_, "DeleteOldFile");
    const bool isNeeded = EqualNoCase(file.path, firstPath_) || EqualNoCase(file.path, filePath_);
    return !isNeeded && platform::DeleteFile(file.path);
}

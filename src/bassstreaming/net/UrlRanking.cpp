#include "bassstreaming/net/UrlRanking.h"

#include <algorithm>
#include <utility>

#include "bassstreaming/net/StreamUrls.h"
#include "bassstreaming/net/TestHttpStream.h"
#include "nfcommonlib/net/http/WebAddress.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace bassstreaming {
namespace {

constexpr uint32_t kTestPauseMs = 500, kPassiveWaitMs = 10000, kPassPauseMs = 61000;

int ClassOf(const UrlTestResult& result) {
    return result.status == UrlTestResult::kUsable ? 0 : result.status == UrlTestResult::kRefusesHead ? 1 : 2;
}

}  // namespace

std::vector<std::string> RankUrls(std::vector<UrlTestResult> results) {
    std::ranges::stable_sort(results, {}, ClassOf);
    const auto best = std::ranges::min_element(
        results, {}, [](const UrlTestResult& result) { return std::pair(ClassOf(result), result.timeMs); });
    if (best != results.end() && best->status > UrlTestResult::kFailed) std::rotate(results.begin(), best, best + 1);
    std::vector<std::string> urls;
    for (const UrlTestResult& result : results) urls.push_back(result.url);
    return urls;
}

void CUrlRanking::Start(const std::string& userAgent) {
    userAgent_ = userAgent;
    thread_.Start();
}

void CUrlRanking::Reset(const std::string& urlList, const std::string& bindText) {
    const std::lock_guard guard(mutex_);
    urlList_ = urlList;
    bindText_ = bindText;
    rankedList_.clear();
    results_.clear();
    next_ = 0;
    ++resetCount_;
}

void CUrlRanking::SetActive(bool on) {
    if (!isActive_.exchange(on) && on) thread_.Wake();
}

std::vector<UrlTestResult> CUrlRanking::GetResults() const {
    const std::lock_guard guard(mutex_);
    return results_;
}

std::string CUrlRanking::GetRankedList() const {
    const std::lock_guard guard(mutex_);
    return rankedList_;
}

void CUrlRanking::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(isActive_ ? kTestPauseMs : kPassiveWaitMs)) {
        if (isActive_) TestNext();
    }
}

void CUrlRanking::TestNext() {
    std::unique_lock lock(mutex_);
    if (!IsTestDue()) return;
    const std::string url = results_[next_].url, bindText = bindText_;
    const int number = static_cast<int>(next_) + 1, resetCount = resetCount_;
    lock.unlock();
    UrlTestResult result = Test(url, number, bindText);
    lock.lock();
    // When the stream was called meanwhile, a new order of its addresses would only make it connect once more.
    if (resetCount != resetCount_ || !isActive_) return;

    results_[next_] = std::move(result);
    if (++next_ < results_.size()) return;
    passEnd_ = platform::TickCount();
    rankedList_.clear();
    for (const std::string& ranked : RankUrls(results_)) rankedList_ += QuoteIfSpaces(ranked) + " ";
}

// Begins a pass when it is time for one. Under the lock.
bool CUrlRanking::IsTestDue() {
    if (next_ < results_.size()) return true;
    if (!results_.empty() && platform::TickCount() - passEnd_ < kPassPauseMs) return false;
    results_.clear();
    next_ = 0;
    for (const std::string& url : SplitUrlList(urlList_)) {
        results_.push_back({.url = url, .text = results_.empty() ? "Testing..." : ""});
    }
    return !results_.empty();
}

UrlTestResult CUrlRanking::Test(const std::string& url, int number, const std::string& bindText) {
    CTestHttpStream test;
    test.userAgent = userAgent_;
    test.thread = &thread_;
    const platform::TickMs start = platform::TickCount();
    const bool isUsable = test.Test(CWebAddress::FromSetting(url), ResolveBindAddress(bindText));
    const auto timeMs = static_cast<int>(platform::TickCount() - start);

    if (!isUsable) return {url, test.status, UrlTestResult::kFailed, timeMs};
    if (test.refusesHead) return {url, test.name + ": " + test.status, UrlTestResult::kRefusesHead, timeMs};
    std::string text = FormatString("%i. %s", number, test.name.c_str());
    if (test.bitrateKbps != 0) AppendFormat(text, " - %i kbps", test.bitrateKbps);
    return {url, text, UrlTestResult::kUsable, timeMs};
}

}  // namespace bassstreaming

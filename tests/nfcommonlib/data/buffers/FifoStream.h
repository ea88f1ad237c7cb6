#pragma once

#include <algorithm>
#include <numeric>
#include <random>
#include <thread>
#include <vector>

#include "nfcommonlib/data/buffers/Fifo.h"

// One thread puts, this one gets, in pieces of all lengths; returns how many words of the stream came out wrong.
inline uint32_t CountWrongWords(CFifo& in, CFifo& out) {
    constexpr uint32_t kWords = 400000;
    std::thread producer([&] {
        std::minstd_rand random;
        std::vector<uint32_t> words;
        for (uint32_t sent = 0; sent < kWords;) {
            words.resize(std::min<size_t>(random() % 200 + 1, kWords - sent));
            std::iota(words.begin(), words.end(), sent);
            const int n = in.Put(words.data(), static_cast<int>(words.size() * 4));
            sent += static_cast<uint32_t>(n / 4);
            if (n == 0) std::this_thread::yield();
        }
    });
    std::vector<uint32_t> words(150);
    uint32_t received = 0, wrong = 0;
    while (received < kWords) {
        const int n = out.Get(words.data(), static_cast<int>(words.size() * 4));
        for (int i = 0; i < n / 4; i++) wrong += words[static_cast<size_t>(i)] != received++;
        if (n == 0) std::this_thread::yield();
    }
    producer.join();
    return wrong;
}

#pragma once

#include <atomic>
#include <cstdint>

// Counts the blocks that have left the chain, and wakes those that wait for their turn at something Remembered.
class BlockOrder {
public:
    // Blocks finish in their order, also those that were given up half way.
    void finish(uint32_t number) {
        finished_ = number + 1;
        wake();
    }

    void wake() {
        ++changes_;
        changes_.notify_all();
    }

    // Returns when due has reached the block's number, or all blocks before it have finished.
    void wait_for_turn(const std::atomic<uint32_t>& due, uint32_t number) const {
        for (uint32_t seen = changes_; due != number && finished_ != number; seen = changes_) changes_.wait(seen);
    }

private:
    std::atomic<uint32_t> finished_{0};  // number of the oldest block under way
    std::atomic<uint32_t> changes_{0};
};

// A block's place among those that are processed at the same time. Without an order there is only one at a time.
struct BlockTurn {
    BlockOrder* order = nullptr;
    uint32_t number = 0;
};

// State that each block leaves for the next: a release, a history, a look-ahead. Several blocks are in the chain at
// once, each with modules of its own, so such state exists once, outside the modules, and blocks visit it in order:
//
//     const auto peaks = memory.deep_bass_peaks.visit(record.turn);  // waits for the block before
//     peaks->larger = ...;                                           // the next block may come when the scope ends
//
// Keep a visit short, since the next block may be waiting. A block visits each Remembered once at most, from any of its
// threads and in any order. It may stay away: the next one then waits until it has left the chain.
template <class State>
class Remembered {
public:
    class Visit {
    public:
        Visit(Remembered& owner, BlockTurn turn) : owner_(owner), turn_(turn) {
            if (turn_.order) turn_.order->wait_for_turn(owner_.due_, turn_.number);
        }
        ~Visit() {
            owner_.due_ = turn_.number + 1;
            if (turn_.order) turn_.order->wake();
        }
        Visit(const Visit&) = delete;
        Visit& operator=(const Visit&) = delete;

        State& operator*() const { return owner_.state_; }
        State* operator->() const { return &owner_.state_; }

    private:
        Remembered& owner_;
        const BlockTurn turn_;
    };

    Remembered() = default;
    explicit Remembered(const State& initial) : state_(initial) {}

    [[nodiscard]] Visit visit(BlockTurn turn) { return {*this, turn}; }

    State& at_rest() { return state_; }  // only while no block is under way

private:
    State state_{};
    std::atomic<uint32_t> due_{0};  // number of the block after the last visitor
};

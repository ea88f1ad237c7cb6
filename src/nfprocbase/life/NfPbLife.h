#pragma once

struct CNfPbProcess;

// Which start or end of the engine is under way. Of the thread that starts and stops the process.
//
//     Down -> Starting -> Running -> Ending -> Down
//                |           +----> Restarting -> Starting
//                +-> Failed -> Recovery
//                +-> LockedOut
class CNfPbLife {
public:
    enum class State {
        Down,  // nothing is built: before a start, and after an end
        Starting,
        Running,
        Ending,      // for good, and the process with it
        Restarting,  // ends, and starts anew in this process
        Failed,      // a start is undone, and recovery mode follows in this process
        Recovery,    // its pages are offered in place of the engine, or are about to be
        LockedOut,   // another copy runs, and the files are its own
    };

    explicit CNfPbLife(const CNfPbProcess& process) : process_(process) {}

    State Get() const { return state_; }
    void Enter(State next);  // the log tells
    void EnterNextStart() { Enter(state_ == State::Failed ? State::Recovery : State::Starting); }

    bool IsUp() const { return state_ == State::Starting || state_ == State::Running; }
    // What this process needs for another start, such as its threads, must outlast the end.
    bool IsFollowedByStart() const { return state_ == State::Restarting || state_ == State::Failed; }

private:
    const CNfPbProcess& process_;
    State state_ = State::Down;
};

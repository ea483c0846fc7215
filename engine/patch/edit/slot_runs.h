#pragma once
// Runs of DMX slots, such as the places that heads are about to take.

#include <iterator>
#include <map>

struct SlotRun {
    int first, count;

    int end() const { return first + count; }
};

// Runs that don't overlap.
class SlotRuns
{
public:
    void add(SlotRun run)
    {
        if (run.count > 0)
            ends[run.first] = run.end();
    }

    bool meet(SlotRun run) const
    {
        const auto next = ends.lower_bound(run.end());
        return run.count > 0 && next != ends.begin() && std::prev(next)->second > run.first;
    }

private:
    std::map<int, int> ends; // by first slot
};

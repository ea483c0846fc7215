// Keeps whatever happens again and again, such as a complaint about each packet of a flood, from filling the
// disk. Lines of one format are alike: many may come at once, after that only one now and then.
#pragma once

#include <cstdint>
#include <unordered_map>

class LogLimit
{
public:
    static constexpr int AT_ONCE = 200;
    static constexpr int64_t MS_A_LINE = 2000;
    static constexpr int64_t MS_A_COUNT = 600'000; // between two lines that tell how many were left out

    struct Verdict {
        bool write;
        uint64_t left_out; // not 0: it's time to tell that so many lines of this format are missing
    };
    Verdict ask(const char *format, int64_t now_ms);

    uint64_t left_out_untold() const;

private:
    struct Account {
        // Each line that is written moves this time on. While it is too far ahead of now, no line is written.
        int64_t paid_until = 0;
        uint64_t left_out = 0; // lines left out since the log last told their number
        int64_t next_count = 0;
    };
    std::unordered_map<const char *, Account> accounts; // formats are constants of the program
};

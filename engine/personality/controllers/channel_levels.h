#pragma once
// How controllers read and write DMX levels. They name a channel by its place in the head; the caller gives
// the head's first channel with each call and does the reading and writing.

#include <compare>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <vector>

// Refers to a function or lambda and owns nothing, so that handing one over never allocates. Use it for
// parameters only: it must not outlive the call.
template <class> class FunctionView;

template <class Result, class... Arguments> class FunctionView<Result(Arguments...)>
{
public:
    template <class F, class = std::enable_if_t<!std::is_same_v<std::remove_cvref_t<F>, FunctionView> &&
                                                std::is_invocable_r_v<Result, F &, Arguments...>>>
    FunctionView(F &&function)
        : object(const_cast<void *>(static_cast<const void *>(std::addressof(function)))),
          call([](void *object, Arguments... arguments) -> Result {
              return (*static_cast<std::remove_reference_t<F> *>(object))(arguments...);
          })
    {
    }
    Result operator()(Arguments... arguments) const { return call(object, arguments...); }

private:
    void *object;
    Result (*call)(void *, Arguments...);
};

// The result of reading a channel. Some controllers use the value even when it isn't available.
struct ChannelLevel {
    ChannelLevel(uint8_t value, bool available = true) : value(value), available(available) {}

    uint8_t value;
    bool available;
};

enum LevelPart : int {
    LEVEL_SINGLE = 0, // an 8-bit channel
    LEVEL_COARSE = 1,
    LEVEL_FINE = 2,
};

using LevelReader = FunctionView<ChannelLevel(int channel)>;
using LevelWriter = FunctionView<void(int channel, uint8_t level, int part)>;

// A channel, or the two of a 16-bit one. -1: there is none.
struct ChannelPair {
    int coarse = -1, fine = -1;

    auto operator<=>(const ChannelPair &) const = default;
};

struct PairLevel {
    float level = 0; // 0 to 1
    bool available = true;
};

// A pair without a coarse channel reads as 0 and is never written.
PairLevel channel_pair_read(ChannelPair pair, const LevelReader &read, int base);
void channel_pair_write(ChannelPair pair, const LevelWriter &write, int base, float level);

// All channels of the pairs, without those that are missing (-1).
std::vector<uint16_t> channel_pair_offsets(const std::vector<ChannelPair> &pairs);

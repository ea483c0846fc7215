#include "media/src/convert/picture_rate.h"

#include <algorithm>
#include <cmath>
#include <memory>

extern "C" {
#include <libavformat/avformat.h>
}

std::vector<double> pictureTimes(const QString &path, int stream)
{
    constexpr size_t most = 3000; // by then something has moved, or nothing does
    AVFormatContext *opened = nullptr;
    if (avformat_open_input(&opened, path.toUtf8().constData(), nullptr, nullptr) < 0)
        return {};
    const auto close = [](AVFormatContext *format) { avformat_close_input(&format); };
    const std::unique_ptr<AVFormatContext, decltype(close)> format(opened, close);
    const auto unref = [](AVPacket *packet) { av_packet_free(&packet); };
    const std::unique_ptr<AVPacket, decltype(unref)> packet(av_packet_alloc(), unref);
    std::vector<double> times;
    while (packet && times.size() < most && av_read_frame(opened, packet.get()) >= 0) {
        if (packet->stream_index == stream && packet->pts != AV_NOPTS_VALUE)
            times.push_back(double(packet->pts) * av_q2d(opened->streams[stream]->time_base));
        av_packet_unref(packet.get());
    }
    return times;
}

static bool is_steady(const std::vector<double> &times, double rate)
{
    constexpr double tolerance = 0.05; // seconds. A phone's come a little early or late
    for (size_t i = 0; i < times.size(); ++i)
        if (std::abs(times[i] - times[0] - double(i) / rate) > tolerance)
            return false;
    return true;
}

AVRational steadyRateOf(std::vector<double> times, AVRational named)
{
    constexpr double leastSmooth = 22.5;
    std::sort(times.begin(), times.end());
    if (times.size() < 2 || is_steady(times, av_q2d(named)))
        return named;
    // Over some pictures, early and late ones even out.
    const size_t some = std::clamp<size_t>(times.size() / 10, 1, 10);
    std::vector<double> lengths;
    for (size_t i = some; i < times.size(); ++i)
        lengths.push_back((times[i] - times[i - some]) / double(some));
    const auto lively = lengths.begin() + std::ptrdiff_t(lengths.size() / 10);
    std::nth_element(lengths.begin(), lively, lengths.end());
    if (*lively <= 0 || std::abs(1 / *lively / av_q2d(named) - 1) < 0.05)
        return named;
    // A multiple of a low rate keeps the pauses' lengths.
    const int rate = std::max(1, int(std::lround(std::min(1 / *lively, 1000.0))));
    return {rate * int(std::ceil(leastSmooth / rate)), 1};
}

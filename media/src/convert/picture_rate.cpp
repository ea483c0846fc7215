#include "media/src/convert/picture_rate.h"

#include <algorithm>
#include <cmath>
#include <memory>

extern "C" {
#include <libavformat/avformat.h>
}

std::vector<double> pictureTimes(const QString &path, int stream)
{
    // Enough pictures to find a lively part, if there is any. Who ends the program waits for this reading,
    // also where a slow disk holds large pictures.
    constexpr int mostPackets = 3000, mostBytes = 256 << 20;
    AVFormatContext *opened = nullptr;
    if (avformat_open_input(&opened, path.toUtf8().constData(), nullptr, nullptr) < 0)
        return {};
    const auto close = [](AVFormatContext *format) { avformat_close_input(&format); };
    const std::unique_ptr<AVFormatContext, decltype(close)> format(opened, close);
    const auto unref = [](AVPacket *packet) { av_packet_free(&packet); };
    const std::unique_ptr<AVPacket, decltype(unref)> packet(av_packet_alloc(), unref);
    std::vector<double> times;
    int packets = 0;
    int64_t bytes = 0;
    while (packet && packets < mostPackets && bytes < mostBytes && av_read_frame(opened, packet.get()) >= 0) {
        ++packets;
        bytes += packet->size;
        if (packet->stream_index == stream) {
            if (packet->pts == AV_NOPTS_VALUE) // a part of the times would look like a film with pauses
                return {};
            times.push_back(double(packet->pts) * av_q2d(opened->streams[stream]->time_base));
        }
        av_packet_unref(packet.get());
    }
    return times;
}

double countingError(std::vector<double> times, AVRational rate)
{
    double most = 0;
    std::sort(times.begin(), times.end());
    for (size_t i = 0; i < times.size(); ++i)
        most = std::max(most, std::abs(times[i] - times[0] - double(i) / av_q2d(rate)));
    return most;
}

AVRational steadyRateOf(std::vector<double> times, AVRational named)
{
    constexpr double leastSmooth = 22.5;
    constexpr double tolerance = 0.05; // in seconds: pictures of a phone come a little early or late
    std::sort(times.begin(), times.end());
    if (times.size() < 2 || countingError(times, named) <= tolerance)
        return named;
    // The length of a picture is the mean over some pictures, so that early and late ones even out.
    const size_t some = std::clamp<size_t>(times.size() / 10, 1, 10);
    std::vector<double> lengths;
    for (size_t i = some; i < times.size(); ++i)
        lengths.push_back((times[i] - times[i - some]) / double(some));
    const auto lively = lengths.begin() + std::ptrdiff_t(lengths.size() / 10);
    std::nth_element(lengths.begin(), lively, lengths.end());
    if (*lively <= 0 || std::abs(1 / *lively / av_q2d(named) - 1) < 0.05)
        return named;
    // A low rate is raised to a multiple of it, which keeps the lengths of pauses.
    const int rate = std::max(1, int(std::lround(std::min(1 / *lively, 1000.0))));
    return {rate * int(std::ceil(leastSmooth / rate)), 1};
}

/*
 * Builds client messages byte by byte, opens them and compares the fields that the request readers
 * get out of them. read() runs a reader on the whole message and on one that is a byte short, so a
 * reader that needs fewer bytes than the layout has fails too.
 */
#include "engine/citp/requests.h"

#include <gtest/gtest.h>

#include "tests/support/citp_messages.h"

namespace
{
using Numbers = std::vector<uint8_t>;

CitpMessage open(const QByteArray &bytes)
{
    CitpMessage message;
    EXPECT_TRUE(
        citp_open_message({reinterpret_cast<const uint8_t *>(bytes.data()), size_t(bytes.size())}, &message));
    return message;
}

// Reads the message whole, and wants it refused when its last byte is missing.
template <typename Request>
Request read(bool (*reader)(CitpMessage, Request *), const char *type, int minor, const QByteArray &fields)
{
    Request request{};
    const QByteArray whole = clientMessage(type, minor, fields);
    // The cut message still has to open, since open() expects that; it is the reader that must
    // refuse it.
    const QByteArray cut = whole.chopped(1);
    EXPECT_FALSE(reader(open(cut), &request)) << type << " 1." << minor;
    EXPECT_TRUE(reader(open(whole), &request)) << type << " 1." << minor;
    return request;
}
} // namespace

TEST(MsexRequests, HaveALayoutForEachVersion)
{
    const struct {
        // Version 1.0 names a library by one byte, 1.1 and 1.2 by four with the 12 in the second.
        // In 1.2 the count grows to two bytes, low one first.
        int minor;
        QByteArray library;
        QByteArray count;
    } versions[] = {{0, bytes({12}), bytes({2})},
                    {1, bytes({1, 12, 0, 0}), bytes({2})},
                    {2, bytes({1, 12, 0, 0}), bytes({2, 0})}};
    for (const auto &version : versions) {
        const QByteArray numbers = version.count + bytes({3, 5});
        const QByteArray parent = version.minor ? bytes({0, 0, 0, 0}) : QByteArray();
        const auto libraries =
            read(msex_read_library_request, "GELI", version.minor, '\1' + parent + numbers);
        EXPECT_EQ(libraries.libraries, Numbers({3, 5}));

        const auto elements =
            read(msex_read_element_request, "GEIn", version.minor, '\1' + version.library + numbers);
        EXPECT_EQ(elements.library, 12);
        EXPECT_EQ(elements.elements, Numbers({3, 5}));

        const QByteArray picture = "JPEG" + bytes({64, 0, 46, 0, 0, 1});
        const auto thumbnails =
            read(msex_read_thumbnail_request, "GETh", version.minor, picture + version.library + numbers);
        EXPECT_EQ(thumbnails.format, citp_code("JPEG"));
        EXPECT_EQ(thumbnails.library, 12);
        EXPECT_EQ(thumbnails.elements, Numbers({3, 5}));

        // Here the count stands before the libraries, and a library that is asked for twice stays
        // twice.
        const auto covers = read(msex_read_library_thumbnail_request, "GELT", version.minor,
                                 picture + version.count + version.library + version.library);
        EXPECT_EQ(covers.libraries, Numbers({12, 12}));
    }
    // A minor version above 2 is taken as 2.
    EXPECT_EQ(open(clientMessage("GELI", 7, {})).version, 2);
}

TEST(MsexRequests, TellTheHighestVersionThatTheClientKnows)
{
    // After the count come pairs of minor and major, here 1.0, 1.2 and 1.1, so the highest isn't
    // the last.
    EXPECT_EQ(read(msex_read_client_version, "CInf", 0, bytes({3, 0, 1, 2, 1, 1, 1})), 2);
    EXPECT_EQ(read(msex_read_client_version, "CInf", 0, bytes({2, 1, 1, 3, 1})), 1) << "1.3 isn't known";
}

TEST(MsexRequests, CutTextsThatAreTooLong)
{
    // The byte that read() chops off is the text's terminator: a text without an end is refused,
    // while one of 500 letters is cut to 127.
    const auto record = read(msex_read_record_request, "Recd", 0,
                             bytes({0, 0, 0, 0, 1, 0, 12, 7, 1}) + QByteArray(500, 'x') + '\0');
    EXPECT_EQ(record.command, 1);
    EXPECT_EQ(record.library, 12);
    EXPECT_EQ(record.element, 7);
    EXPECT_EQ(strlen(record.text), 127u);
}

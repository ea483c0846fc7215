/*
 * Writes the pieces of a mapper project that don't depend on what is exported.
 * mapper_write_project opens the file, puts the root element around whatever its callback writes
 * and reports the result. Within the callback, the mapping is begun once, then each head is added
 * as an element, and the callback writes the closing tag of the mapping itself. No state is kept
 * between the calls, so keeping this order is up to the caller.
 */
#include "engine/palettes/grids/mapper_writer.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/grids/grid_files.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/settings/universes.h"

void mapper_write_head(FILE *file, const HeadRecord &head, const QString &description, const VideoArea &area)
{
    // The names are escaped because they stand in XML attributes, where a quote or an ampersand
    // would break the file.
    const QByteArray name = QString::fromUtf8(head.personality->short_name).toHtmlEscaped().toUtf8();
    const QByteArray mode = QString::fromUtf8(head.personality->mode).toHtmlEscaped().toUtf8();
    // The mapper counts the channels of the pixels from the address of the whole head.
    const int slot = int(head.head_start) - 1;
    // head_start counts from 1, slot from 0. With 512 slots in a universe, head_start 1030 gives
    // slot 1029, so universe index 2 and channel 1029 - 1024 + 1 = 6. The address that this
    // universe sends to is then split into subnet and universe.
    const int address = univ_out_address(slot / UNIVERSE_SLOTS);
    fprintf(file, "    <Element description=\"%s\" fixture=\"%s\" mode=\"%s\">\n",
            qUtf8Printable(description.toHtmlEscaped()), name.data(), mode.data());
    // Only the centre is replaced for a head that has no place. Its size and rotation are still
    // written from the area, so they have to be filled in either way.
    const QString centre = area.placed ? QString::asprintf("%f,%f", area.x, area.y) : "0.1,0.1";
    fprintf(file,
            "        <VideoMapping>\n"
            "             <center>%s</center>\n"
            "             <size>%f,%f</size>\n"
            "             <rotation>%f</rotation>\n"
            "             <horizontalflip>false</horizontalflip>\n"
            "             <verticalflip>false</verticalflip>\n"
            "             <filtermode>bilinear</filtermode>\n"
            "        </VideoMapping>\n",
            qUtf8Printable(centre), area.width, area.height, area.rotation);
    fprintf(file,
            "        <DMXMapping type=\"%s\">\n"
            "            <ArtNetMapping subnet=\"%i\" universe=\"%i\" channel=\"%i\" ipconf=\"Auto\" "
            "ipName=\"\"/>\n"
            "        </DMXMapping>\n"
            "    </Element>\n",
            "ArtNet", address / MAPPER_UNIVERSES_IN_SUBNET, address % MAPPER_UNIVERSES_IN_SUBNET,
            slot % UNIVERSE_SLOTS + 1);
}

void mapper_begin_mapping(FILE *file)
{
    // Leaves the Mapping element open for the heads. The resolution is a fixed 100 by 100, while
    // areas are given in fractions and so don't depend on it.
    fputs(
        "<UniverseMerging Enabled=\"false\" FromStartSubnet=\"0\" FromStartUniverse=\"0\" "
        "ConsecutiveUniverses=\"1\" ToStartSubnet=\"0\" ToStartUniverse=\"0\" MergerDMXSource=\"LEDMapper\" "
        "FromStartACNUniverse=\"1\" ConsecutiveACNUniverses=\"1\" ToStartACNUniverse=\"2\" sACNPrio=\"100\" "
        "ArtNetOut=\"0\" sACNOut=\"0\" MergerSourceProtocol=\"ArtNet\"/>\n"
        "<ManualNetworkNodes/>\n"
        "<Mapping name=\"Untitled\" version=\"1.0\" resolution=\"100,100\" autoUnicast=\"false\" "
        "network=\"10.0.0.70\" sACNnetwork=\"\" sACNprio=\"1\">\n",
        file);
}

int mapper_write_project(const QString &path, const std::function<void(FILE *)> &write_contents)
{
    ReplaceFile file(path);
    // Without a stream the callback isn't called at all, so it can count on a file that is open.
    if (file.stream()) {
        fputs("<LEDMapperProject>\n", file.stream());
        write_contents(file.stream());
        fputs("</LEDMapperProject>\n", file.stream());
    }
    // The file counts as written only when finish() succeeds, so a failure at the end gives the
    // same message and result as one at the start.
    if (!file.stream() || !file.finish()) {
        host_error_message("Unable to open %s", qUtf8Printable(path));
        return 0;
    }
    host_info_message("Exported to %s", qUtf8Printable(path));
    return 1;
}

// The patch as a list with one line for each head.

#include "engine/colour/gels.h"
#include "engine/console/export/patch_export.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/text/text.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/addresses.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/item_lookup.h"
#include "engine/show/items/items.h"

namespace
{

// Quotes a field only when it holds a comma or a quote, and doubles the quotes inside: 5" PAR,
// wide becomes "5"" PAR, wide". Line breaks turn into spaces, which keeps each head on one line.
QByteArray csv_field(QByteArray text)
{
    text.replace('\n', ' ').replace('\r', ' ');
    return text.contains(',') || text.contains('"') ? '"' + text.replace('"', "\"\"") + '"' : text;
}

// Looks through the head's records for one that has both the attribute and the flag. A head
// without the attribute therefore gives the text for no.
const char *flag_text(int head, int attribute, uint32_t flag)
{
    return text_yes_no(std::ranges::any_of(head_records(head), [=](const HeadRecord &record) {
        return record.attribute == attribute && (record.chan_type & flag);
    }));
}

// Elements, and virtual dimmers without output, come with their head when the list is read again.
bool has_own_line(const HeadRecord &head)
{
    // An element has another index than its own as its main index, so it fails the first test.
    return head_main_index(int(head.index)) == int(head.index) && !(head.state & STATE_VIRTUAL);
}

// Writes fourteen fields in the order of the header line in patch_export_csv. Change the two
// together, or the values land under wrong names.
void write_head_line(FILE *file, const HeadRecord &head)
{
    const int index = int(head.index), start = head_start_index(index);
    fprintf(file, "%04d,%s,", int(head.head_number), csv_field(head.name).constData());
    if (head.chan_type & CHAN_UNPATCHED)
        fputs("Unpatched", file);
    else
        fprintf(file, "%i-%03d", address_universe(start), address_channel(start));

    // A gel that has no name is written as its number.
    const char *gel = gel_find(head.gel).name;
    fprintf(file, ",%s,%s,%s,%s,%s", csv_field(pers_hed_file_name(head.personality)).constData(),
            (*gel ? csv_field(gel) : QByteArray::number(head.gel)).constData(),
            flag_text(index, ATTRIB_PAN, CHAN_INV), flag_text(index, ATTRIB_TILT, CHAN_INV),
            flag_text(index, ATTRIB_PAN, CHAN_FLIP));

    static const StageItem nowhere = {};
    // A head without a stage item takes its values from the empty one, so the line still gets its
    // last six fields.
    const StageItem *found = item_of_head(head.index);
    const StageItem &item = found ? *found : nowhere;
    fprintf(file, ",%f,%f,%f,%f,%f,%f\n", item.x, item.y, item.z, item.pitch, item.yaw, item.roll);
}

} // namespace

int patch_export_csv(const char *path)
{
    ReplaceFile file(QString::fromUtf8(path));
    if (!file.stream())
        return 0;
    fputs("Headno,Headname,Dmxno,Headtype,Gel,Pinv,Tinv,Swap,X,Y,Z,RotX,RotY,RotZ\n", file.stream());
    const HeadItemLookup items;
    // The lines follow head_start_order, not the head numbers.
    for (uint32_t index : std::span(head_start_order, size_t(head_start_count)))
        if (has_own_line(head_table[index]))
            write_head_line(file.stream(), head_table[index]);
    return file.finish();
}

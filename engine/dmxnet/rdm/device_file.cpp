// The description of one device as a CSV file, for those who write fixture types.

#include <QFile>
#include <cstdio>

#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/protocol/pids.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/records/record_file.h"
#include "engine/show/settings/data_dir.h"

namespace
{
void write_fixture_line(FILE *file, const RdmDevice &device)
{
    fprintf(file, "FIXTURE,%04X,%08X,%i,%i,%i,%i,%i,%i,\"%s\",\"%s\",\"%s\"\n", RDM_UID_PARTS(device.uid),
            device.model_id, device.personality, device.personality_count, device.footprint,
            device.start_address, rdm_param_desc_count, text_unquoted(device.manufacturer_label),
            text_unquoted(device.model_description), text_unquoted(device.personality_description));
}

void write_mode_lines(FILE *file, const RdmDevice &device)
{
    fputs("MODES\n", file);
    for (int personality = 1; personality <= device.personality_count; ++personality) {
        const RdmPersonalityDesc *desc = rdm_find_personality_desc(&device, personality);
        fprintf(file, "%i,%i,\"%s\"\n", personality, desc ? desc->footprint : 0,
                text_unquoted(desc ? desc->description : ""));
    }
}

void write_slot_lines(FILE *file, const RdmDevice &device)
{
    fputs("SLOTS\n", file);
    for (int offset = 0; offset < device.footprint; ++offset) {
        if (offset >= RDM_SLOTS_MAX) {
            fputs("0,0,0,\n", file);
            continue;
        }
        const RdmSlot &slot = rdm_slots[offset];
        fprintf(file, "%i,%i,%i,\"%s\"\n", slot.type, slot.default_value, slot.label_id,
                text_unquoted(slot.description));
    }
}

void write_parameter_lines(FILE *file)
{
    fputs("PIDS\n", file);
    for (int i = 0; i < rdm_param_desc_count; ++i) {
        const RdmParamDesc &desc = rdm_param_descs[i];
        fprintf(file, "%i,%i,%i,%i,%i,%i,%i,%i,%i,%i,\"%s\",", desc.pid, desc.pdl_size, desc.data_type,
                desc.command_class, desc.type, desc.unit, desc.prefix, desc.minimum, desc.maximum,
                desc.default_value, text_unquoted(desc.description));
        const int shown = rdm_is_secret_pid(desc.pid) ? 0 : desc.pdl_size;
        for (int at = 0; at < RDM_VALUE_SIZE; ++at)
            fprintf(file, "%i,", at < shown ? rdm_param_values[i].raw[at] : 0);
        fputc('\n', file);
    }
}
} // namespace

int rdm_write_device_file(const RdmDevice *device)
{
    if (!device)
        return 0;
    const QString name =
        fs_safe_name(QString::asprintf("rdm_%s_%s_%04X_%08X.csv", device->manufacturer_label,
                                       device->model_description, RDM_UID_PARTS(device->uid)));
    FILE *file = fopen(QFile::encodeName(datadir_show_file(name)), "ae");
    if (!file)
        return 0;
    write_fixture_line(file, *device);
    write_mode_lines(file, *device);
    write_slot_lines(file, *device);
    write_parameter_lines(file);
    const bool written = !ferror(file);
    return fclose(file) == 0 && written;
}

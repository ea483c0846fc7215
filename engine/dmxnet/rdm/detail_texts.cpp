// A device's parameter values and sensors as text.

#include <QString>
#include <algorithm>
#include <cstring>

#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/protocol/pids.h"
#include "engine/foundation/text/text.h"

namespace
{
// Unit texts, indexed by a sensor's unit code.
const char *const SENSOR_UNITS[] = {"",  "degC", "V",   "V",  "V",   "A",   "A",   "A",   "Hz",  "Ohm",
                                    "W", "Kg",   "m",   "m2", "m3",  "d",   "ms",  "ms2", "N",   "J",
                                    "P", "deg",  "rad", "",   "can", "lum", "lux", "ire", "rad", "b"};

template <typename Number> QString numbers_text(const uint8_t *raw, int size, const char *format)
{
    QString text;
    for (int at = 0; at + int(sizeof(Number)) <= size; at += sizeof(Number)) {
        Number number;
        memcpy(&number, raw + at, sizeof number);
        text += QString::asprintf(format, int(number), int(number));
    }
    return text;
}

QString raw_value_text(const uint8_t *raw, int size, int data_type)
{
    const auto *characters = reinterpret_cast<const char *>(raw);
    switch (data_type) {
    case RDM_TYPE_BIT_FIELD:
    case RDM_TYPE_BYTE:
        return numbers_text<uint8_t>(raw, size, "%i");
    case RDM_TYPE_ASCII:
        return QString::fromUtf8(characters, int(strnlen(characters, size_t(size))));
    case RDM_TYPE_SIGNED_BYTE:
        return numbers_text<int8_t>(raw, size, "%i");
    case RDM_TYPE_WORD:
        return numbers_text<uint16_t>(raw, size, "%i (0x%04x)");
    case RDM_TYPE_SIGNED_WORD:
        return numbers_text<int16_t>(raw, size, "%i");
    case RDM_TYPE_SIGNED_DWORD:
        return numbers_text<int32_t>(raw, size, "%i");
    default: // a shorter value of no known type still shows: zeros follow it
        return numbers_text<int32_t>(raw, (size + 3) / 4 * 4, "%i (0x%08x)");
    }
}

QString scaled_value_text(int value, int prefix)
{
    constexpr int DECI = 1, CENTI = 2;
    const struct {
        int prefix;
        const char *format;
    } formats[] = {{3, "%im"},  {4, "%iu"},  {5, "%ip"},  {6, "%if"},
                   {19, "%iK"}, {20, "%iM"}, {21, "%iG"}, {22, "%iT"}};
    if (prefix == DECI || prefix == CENTI)
        return QString::asprintf("%2.2f", value / (prefix == DECI ? 10.0 : 100.0));
    for (const auto &entry : formats)
        if (entry.prefix == prefix)
            return QString::asprintf(entry.format, value);
    return QString::number(value);
}

QString sensor_text(int sensor)
{
    const RdmSensorDefinition &definition = rdm_sensor_definitions[sensor];
    const RdmSensorValue &value = rdm_sensor_values[sensor];
    if (!value.present && !value.lowest && !value.highest)
        return {};
    const QString name = definition.description[0] ? QString::asprintf("%s=", definition.description)
                                                   : QString::asprintf("S%i=", sensor + 1);
    const char *unit = definition.unit < std::size(SENSOR_UNITS) ? SENSOR_UNITS[definition.unit] : "";
    return name + scaled_value_text(value.present, definition.prefix) + unit + ' ';
}

QString counter_text(const char *format, int32_t count)
{
    return count == -1 ? QString() : QString::asprintf(format, count);
}
} // namespace

int rdm_param_value_text(char *text, const uint8_t *raw, int index)
{
    text[0] = 0;
    if (index < 0 || index >= rdm_param_desc_count)
        return 0;
    const RdmParamDesc &desc = rdm_param_descs[index];
    if (rdm_param_has_value(&desc))
        qstr_to_cbuf(raw_value_text(raw, std::min<int>(desc.pdl_size, RDM_VALUE_SIZE), desc.data_type), text,
                     RDM_VALUE_TEXT_SIZE);
    return 1;
}

int rdm_device_status_text(char *text, size_t size, const RdmDevice *device)
{
    if (!size)
        return 0;
    text[0] = 0;
    if (!device || device->uid != rdm_detail_device)
        return 0;
    QString status = counter_text("Devhrs %i ", rdm_device_hours) +
                     counter_text("Lamphrs %i ", rdm_lamp_hours) +
                     counter_text("Strikes %i ", rdm_lamp_strikes);
    if (rdm_lamp_state != RDM_LAMP_STATE_UNKNOWN)
        status += rdm_lamp_state ? "LOn " : "LOff ";
    for (int sensor = 0; sensor < std::min<int>(device->sensor_count, RDM_SENSORS_MAX); ++sensor)
        status += sensor_text(sensor);
    qstr_to_cbuf(status, text, size);
    return 1;
}

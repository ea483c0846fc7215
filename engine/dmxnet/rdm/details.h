// What is known of RDM devices beyond their entries in the table: the modes of each model, and the
// parameters, sensors, slots and curves of the one device that was last asked for them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/protocol/packet.h"

// ---- The modes of a model ----

constexpr size_t RDM_PERSONALITY_DESCS_MAX = 4096;
constexpr uint32_t RDM_MODEL_HAS_NO_LABEL = 0x1; // devices of this model have no label to ask for

struct RdmPersonalityDesc {
    uint16_t manufacturer;
    uint16_t model_id;
    uint16_t personality;
    uint16_t footprint;
    uint32_t flags;
    char description[33];
};
extern std::vector<RdmPersonalityDesc> rdm_personality_descs;
extern uint64_t rdm_personality_device; // the device whose modes were last requested

RdmPersonalityDesc *rdm_find_personality_desc(const RdmDevice *device, int personality);
// A mode that is known already keeps its entry.
int rdm_add_personality_desc(const RdmDevice *device, int personality, int footprint,
                             const char *description);

// ---- Parameters ----

constexpr int RDM_PARAMS_MAX = 200;
enum RdmParamAccess : uint8_t { RDM_GET_ONLY = 1, RDM_GET_AND_SET = 3 };

struct RdmParamDesc {
    uint16_t pid;
    uint8_t pdl_size;
    uint8_t data_type;     // RdmDataType
    uint8_t command_class; // RdmParamAccess
    uint8_t type;
    uint8_t unit;
    uint8_t prefix;
    int32_t minimum;
    int32_t maximum;
    int32_t default_value;
    char description[32];
};

struct RdmParamValue {
    uint8_t raw[RDM_VALUE_SIZE]; // to be shown; numbers in this machine's byte order
    uint8_t received;
    uint8_t sent_size;          // 0 when it came in parts
    uint8_t sent[RDM_DATA_MAX]; // the whole value, as the device sent it
};

extern RdmParamDesc rdm_param_descs[RDM_PARAMS_MAX];
extern RdmParamValue rdm_param_values[RDM_PARAMS_MAX];
extern int rdm_param_desc_count;
extern uint64_t rdm_param_device;

RdmParamDesc *rdm_find_param_desc(int pid);
// Whether there is a value to show: a maker's own parameter always has one.
bool rdm_param_has_value(const RdmParamDesc *desc);
// Devices describe only their own parameters. This describes a standard one.
int rdm_param_desc_defaults(RdmParamDesc *desc, int pid);

// The parameter that is read from every device, to compare them; 0 = none.
extern uint16_t rdm_browse_pid;
void rdm_select_browse_pid(int pid);
void rdm_step_browse_pid(int forwards);

// ---- Sensors and counters ----

constexpr int RDM_SENSORS_MAX = 30;
constexpr uint8_t RDM_LAMP_STATE_UNKNOWN = 255;

struct RdmSensorDefinition {
    uint8_t sensor;
    uint8_t type;
    uint8_t unit;
    uint8_t prefix;
    int16_t range_minimum;
    int16_t range_maximum;
    int16_t normal_minimum;
    int16_t normal_maximum;
    uint8_t recorded_support;
    char description[33];
};

struct RdmSensorValue {
    uint8_t sensor;
    int16_t present;
    int16_t lowest;
    int16_t highest;
    int16_t recorded;
};

extern RdmSensorDefinition rdm_sensor_definitions[RDM_SENSORS_MAX];
extern RdmSensorValue rdm_sensor_values[RDM_SENSORS_MAX];
// The hours and strikes are -1 until they are known.
extern int32_t rdm_device_hours;
extern int32_t rdm_lamp_hours;
extern int32_t rdm_lamp_strikes;
extern uint8_t rdm_lamp_state;
extern uint64_t rdm_detail_device;

// ---- Slots, curves and modulation frequencies ----

constexpr int RDM_SLOTS_MAX = 256;
enum RdmSlotType : uint8_t { RDM_SLOT_PRIMARY = 0, RDM_SLOT_FINE = 1 };

struct RdmSlot {
    uint16_t label_id; // what a primary slot does; any other names the offset of its primary slot here
    uint8_t type;
    uint8_t default_value;
    char description[32];
};
extern RdmSlot rdm_slots[RDM_SLOTS_MAX];

constexpr int RDM_SETTINGS_MAX = 21;

struct RdmSettingNames {
    uint64_t device;
    char names[RDM_SETTINGS_MAX][33];
};
extern RdmSettingNames rdm_curve_names;
extern RdmSettingNames rdm_frequency_names;

void rdm_clear_parameters();
void rdm_clear_sensors();
void rdm_clear_slots();
void rdm_clear_details(); // all of the above

// ---- As text ----

constexpr int RDM_VALUE_TEXT_SIZE = 160;
// `text` holds RDM_VALUE_TEXT_SIZE characters. 0 for an index without a parameter.
int rdm_param_value_text(char *text, const uint8_t *raw, int index);
// The hours, lamp state and sensors that were last read. 0 when they are another device's.
int rdm_device_status_text(char *text, size_t size, const RdmDevice *device);
// Appends what is known of the device to its CSV file in the show folder.
int rdm_write_device_file(const RdmDevice *device);

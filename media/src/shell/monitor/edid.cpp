/*
 * Decodes a 128-byte EDID block into the fields of an Edid. parse checks the block, then hands
 * each reader a span that begins at its part, so the readers index from 0. The timing readers
 * append to one shared list of modes, while the others fill fields of their own. The four
 * descriptors come last, and each is either a detailed timing or a tagged record. dump writes the
 * decoded fields to the debug log.
 */
#include "media/src/shell/monitor/edid.h"

#include "engine/foundation/host/logger.h"

#include <QtEndian>
#include <numeric>
#include <span>

namespace
{
using EdidBytes = std::span<const uint8_t>;

// Offsets of the parts of a block.
constexpr size_t EDID_VENDOR = 8;
constexpr size_t EDID_DISPLAY = 20;
constexpr size_t EDID_CHROMATICITY = 25;
constexpr size_t EDID_ESTABLISHED = 35;
constexpr size_t EDID_STANDARD = 38;
constexpr size_t EDID_DESCRIPTORS = 54;
constexpr size_t DESCRIPTOR_SIZE = 18;
constexpr size_t DESCRIPTOR_COUNT = 4;

// The tag is byte 3 of a descriptor whose first two bytes are 0.
enum DescriptorTag : uint8_t {
    TAG_STANDARD_TIMINGS = 0xFA,
    TAG_COLOUR_POINT = 0xFB,
    TAG_NAME = 0xFC,
    TAG_RANGE_LIMITS = 0xFD,
    TAG_TEXT = 0xFE,
    TAG_SERIAL = 0xFF,
};

// The established modes, by their bits in two bytes, from the lowest bit of the first byte.
constexpr TimingMode ESTABLISHED_MODES[] = {
    {800, 600, 60},  {800, 600, 56}, {640, 480, 75},   {640, 480, 72},  {640, 480, 67},  {640, 480, 60},
    {720, 400, 88},  {720, 400, 70}, {1280, 1024, 75}, {1024, 768, 75}, {1024, 768, 70}, {1024, 768, 60},
    {1024, 768, 87}, {832, 624, 75}, {800, 600, 75},   {800, 600, 72},
};
constexpr TimingMode MANUFACTURERS_MODE = {1152, 870, 75}; // the mode of the third byte's highest bit

// Takes count bits of value, beginning at bit lowest. For example, bits_of(0xB4, 4, 2) shifts to
// 0xB and masks with 3, which gives 3.
int bits_of(int value, int lowest, int count = 1)
{
    return value >> lowest & ((1 << count) - 1);
}

void read_vendor(Edid &edid, EdidBytes b)
{
    // Three letters of five bits each, where 1 is A, lie below the unused top bit. 0x0443 holds 1,
    // 2 and 3, so it reads as "ABC". The fourth character stays 0 from the reset in parse and ends
    // the string.
    const int letters = qFromBigEndian<uint16_t>(&b[0]);
    for (int i = 0; i < 3; ++i)
        edid.manufacturer[i] = char('A' - 1 + bits_of(letters, 10 - 5 * i, 5));
    edid.productCode = qFromLittleEndian<uint16_t>(&b[2]);
    edid.serialNumber = qFromLittleEndian<uint32_t>(&b[4]);
    edid.week = b[8];
    // The byte counts years from 1990, so 30 means 2020.
    edid.year = b[9] + 1990;
    edid.version = b[10];
    edid.revision = b[11];
}

void read_display(Edid &edid, EdidBytes b)
{
    const int input = b[0], features = b[4];
    edid.digital = bits_of(input, 7);
    // The top bit decides what the rest of the byte means. The fields of the other kind of input
    // keep their defaults.
    if (edid.digital) {
        edid.dfpCompatible = bits_of(input, 0);
        edid.digitalType = bits_of(features, 3, 2);
    } else {
        edid.signalLevel = bits_of(input, 5, 2);
        edid.blankToBlack = bits_of(input, 4);
        edid.separateSync = bits_of(input, 3);
        edid.compositeSync = bits_of(input, 2);
        edid.syncOnGreen = bits_of(input, 1);
        edid.serration = bits_of(input, 0);
        edid.analogueType = bits_of(features, 3, 2);
    }
    edid.maxWidthCm = b[1];
    edid.maxHeightCm = b[2];
    // The byte is the gamma times 100, less 100: 120 gives 2.2.
    edid.gamma = float(b[3] + 100) / 100;
    edid.standby = bits_of(features, 7);
    edid.suspend = bits_of(features, 6);
    edid.activeOff = bits_of(features, 5);
    edid.sRgb = bits_of(features, 2);
    edid.preferredTiming = bits_of(features, 1);
    edid.gtf = bits_of(features, 0);
}

// Two bytes hold the two lowest bits of all eight values.
void read_chromaticity(Edid &edid, EdidBytes b)
{
    float *const values[] = {&edid.redX,  &edid.redY,  &edid.greenX, &edid.greenY,
                             &edid.blueX, &edid.blueY, &edid.whiteX, &edid.whiteY};
    // Read as big-endian, the pairs of low bits follow the order of values: redX has bits 15 and
    // 14, whiteY bits 1 and 0. Each value is a ten-bit fraction of 1024. A high byte of 160 with
    // low bits of 2 gives 642 / 1024, about 0.627.
    const int low_bits = qFromBigEndian<uint16_t>(&b[0]);
    for (size_t i = 0; i < std::size(values); ++i)
        *values[i] = float(b[2 + i] << 2 | bits_of(low_bits, 14 - 2 * int(i), 2)) / 1024;
}

void read_established_timings(Edid &edid, EdidBytes b)
{
    // Little-endian order puts the first byte into bits 0 to 7, so a bit's number is also its
    // index in ESTABLISHED_MODES. Bit 5 offers 640x480 at 60 Hz.
    const int offered = qFromLittleEndian<uint16_t>(&b[0]);
    for (int i = 0; i < int(std::size(ESTABLISHED_MODES)); ++i) {
        if (bits_of(offered, i))
            edid.modes.append(ESTABLISHED_MODES[i]);
    }
    if (bits_of(b[2], 7))
        edid.modes.append(MANUFACTURERS_MODE);
}

TimingMode readStandardTiming(uint8_t first, uint8_t second)
{
    constexpr uint32_t aspects[][2] = {{16, 10}, {4, 3}, {5, 4}, {16, 9}};
    if (first == 0 || (first == 1 && second == 1)) // an unused entry, or zeros that some monitors leave there
        return {};
    // For the bytes 0xD1 and 0xC0, the width is (209 + 31) * 8 = 1920. The top two bits of the
    // second byte are 3, which picks 16:9 and so a height of 1080. Its low six bits are 0, for 60
    // Hz.
    const uint32_t width = (first + 31U) * 8;
    const auto &[across, down] = aspects[bits_of(second, 6, 2)];
    return {width, width * down / across, uint32_t(bits_of(second, 0, 6)) + 60};
}

void read_standard_timings(Edid &edid, EdidBytes b, size_t count)
{
    for (size_t i = 0; i < count; ++i) {
        // A used entry has a rate from 60 to 123 Hz, so a rate of 0 marks an entry to skip.
        if (const TimingMode mode = readStandardTiming(b[2 * i], b[2 * i + 1]); mode.rate != 0)
            edid.modes.append(mode);
    }
}

void read_detailed_timing(Edid &edid, EdidBytes b)
{
    // The clock is stored in units of 10 kHz: 14850 gives 148500 kHz.
    edid.pixelClockKHz = qFromLittleEndian<uint16_t>(&b[0]) * 10;
    // The sizes have twelve bits: a low byte of their own, and a high nibble in a byte that two
    // values share. With b[2] = 0x80 and b[4] = 0x70, hActive is 0x780, or 1920, and hBlank gets
    // no high bits.
    edid.hActive = b[2] | bits_of(b[4], 4, 4) << 8;
    edid.hBlank = b[3] | bits_of(b[4], 0, 4) << 8;
    edid.vActive = b[5] | bits_of(b[7], 4, 4) << 8;
    edid.vBlank = b[6] | bits_of(b[7], 0, 4) << 8;
    // Byte 11 holds the two highest bits of all four sync values, from hSyncOffset at the top to
    // vSyncWidth at the bottom. The horizontal values have ten bits, the vertical ones only six,
    // with their low nibbles together in byte 10.
    edid.hSyncOffset = b[8] | bits_of(b[11], 6, 2) << 8;
    edid.hSyncWidth = b[9] | bits_of(b[11], 4, 2) << 8;
    edid.vSyncOffset = bits_of(b[10], 4, 4) | bits_of(b[11], 2, 2) << 4;
    edid.vSyncWidth = bits_of(b[10], 0, 4) | bits_of(b[11], 0, 2) << 4;
    edid.widthMm = b[12] | bits_of(b[14], 4, 4) << 8;
    edid.heightMm = b[13] | bits_of(b[14], 0, 4) << 8;
    edid.hBorder = b[15];
    edid.vBorder = b[16];
    edid.interlaced = bits_of(b[17], 7);
}

void read_range_limits(Edid &edid, EdidBytes b)
{
    edid.minVRate = b[0];
    edid.maxVRate = b[1];
    edid.minHRate = b[2];
    edid.maxHRate = b[3];
    // Stored in units of 10 MHz: 17 gives 170 MHz.
    edid.maxPixelClockMHz = b[4] * 10;
}

QString descriptor_text(EdidBytes b)
{
    const auto *text = reinterpret_cast<const char *>(b.data());
    // The text ends at the first zero byte or, without one, at the end of the span, so it needs no
    // terminator. Trimming removes the line feed and the spaces that pad a short text.
    return QString::fromLatin1(text, int(qstrnlen(text, uint(b.size())))).trimmed();
}

void read_descriptor(Edid &edid, EdidBytes b)
{
    if (b[0] != 0 || b[1] != 0) // a pixel clock begins a detailed timing
        return read_detailed_timing(edid, b);
    // The data takes the 13 bytes after the first five.
    const EdidBytes data = b.subspan(5);
    switch (const int tag = b[3]) {
    case TAG_SERIAL:
        edid.serialText = descriptor_text(data);
        break;
    case TAG_TEXT:
        edid.otherText = descriptor_text(data);
        break;
    case TAG_NAME:
        edid.monitorName = descriptor_text(data);
        break;
    case TAG_RANGE_LIMITS:
        read_range_limits(edid, data);
        break;
    case TAG_STANDARD_TIMINGS:
        // Six entries of two bytes fill 12 of the 13 bytes. Their modes join those from the
        // block's own eight entries.
        read_standard_timings(edid, data, 6);
        break;
    // This tag is known but not decoded. The case keeps it from being logged as unknown.
    case TAG_COLOUR_POINT:
        break;
    default:
        log_printf(LEVEL_ERROR, "Unknown EDID descriptor type %2.2x", tag);
    }
}
} // namespace

uint8_t Edid::checksum(const QByteArray &block)
{
    // Keeps the sum modulo 256. Where char is signed, 0xFF adds -1 instead of 255, but the lowest
    // byte of the unsigned sum comes out the same.
    return uint8_t(std::accumulate(block.begin(), block.end(), 0U));
}

bool Edid::hasHeader(const QByteArray &block)
{
    return block.startsWith(QByteArray::fromHex("00ffffffffffff00"));
}

// The reset lets an Edid be parsed again: the timing readers only append to modes, and a field
// without data in the new block must not keep its old value.
void Edid::parse(const QByteArray &block)
{
    *this = {};
    // The exact size matters for more than validity: the readers use fixed offsets without checks
    // of their own, and the last descriptor reaches up to byte 125.
    if (block.size() != EDID_SIZE || checksum(block) != 0 || !hasHeader(block)) {
        log_printf(LEVEL_ERROR, "EDID invalid");
        return;
    }
    valid = true;
    const EdidBytes bytes(reinterpret_cast<const uint8_t *>(block.constData()), EDID_SIZE);
    read_vendor(*this, bytes.subspan(EDID_VENDOR));
    read_display(*this, bytes.subspan(EDID_DISPLAY));
    read_chromaticity(*this, bytes.subspan(EDID_CHROMATICITY));
    read_established_timings(*this, bytes.subspan(EDID_ESTABLISHED));
    read_standard_timings(*this, bytes.subspan(EDID_STANDARD), 8);
    for (size_t i = 0; i < DESCRIPTOR_COUNT; ++i)
        read_descriptor(*this, bytes.subspan(EDID_DESCRIPTORS + i * DESCRIPTOR_SIZE, DESCRIPTOR_SIZE));
    // A serial number given as text in a descriptor wins over the number from the vendor part, so
    // this has to wait until the descriptors are read.
    if (serialText.isEmpty())
        serialText = QString::number(serialNumber);
}

void Edid::dump() const
{
    if (!Logger::isEnabled(LEVEL_DEBUG))
        return;
    log_printf(LEVEL_DEBUG, "EDID:");
    log_printf(LEVEL_DEBUG, "Manuf=%s prod=%d %2.2d/%2.2d EDID v%d.%d", manufacturer, productCode, year, week,
               version, revision);
    if (digital)
        log_printf(LEVEL_DEBUG, "Digital: vesa=%d type=%d", dfpCompatible, digitalType);
    else
        log_printf(LEVEL_DEBUG, "Analogue: ws=%d bp=%d sc=%d cs=%d sg=%d vs=%d type=%d", signalLevel,
                   blankToBlack, separateSync, compositeSync, syncOnGreen, serration, analogueType);
    log_printf(LEVEL_DEBUG, "Max=%dx%d gamma=%.2f", maxWidthCm, maxHeightCm, double(gamma));
    log_printf(LEVEL_DEBUG, "Supports sb=%d su=%d ao=%d srgb=%d ptm=%d gtf=%d", standby, suspend, activeOff,
               sRgb, preferredTiming, gtf);
    log_printf(LEVEL_DEBUG, "R %fx%f", double(redX), double(redY));
    log_printf(LEVEL_DEBUG, "G %fx%f", double(greenX), double(greenY));
    log_printf(LEVEL_DEBUG, "B %fx%f", double(blueX), double(blueY));
    log_printf(LEVEL_DEBUG, "W %fx%f", double(whiteX), double(whiteY));
    for (const TimingMode &mode : modes)
        log_printf(LEVEL_DEBUG, "%4dx%-4d @ %dHz", mode.width, mode.height, mode.rate);
    log_printf(LEVEL_DEBUG, "s/n=%s name=%s text=%s", qUtf8Printable(serialText), qUtf8Printable(monitorName),
               qUtf8Printable(otherText));
    if (maxPixelClockMHz != 0)
        log_printf(LEVEL_DEBUG, "Limts: V=%d-%dHz H=%d-%dKHz pix=%dMHz", minVRate, maxVRate, minHRate,
                   maxHRate, maxPixelClockMHz);
    // The detailed timing is printed last, so that a block without one can simply end the dump
    // here.
    if (pixelClockKHz == 0)
        return;
    log_printf(LEVEL_DEBUG, "Timing: pix clk=%dKHz size=%dx%dmm interlaced=%d", pixelClockKHz, widthMm,
               heightMm, interlaced);
    log_printf(LEVEL_DEBUG, "  active=%dx%d blank=%dx%d border=%dx%d", hActive, vActive, hBlank, vBlank,
               hBorder, vBorder);
    log_printf(LEVEL_DEBUG, "  Hsync=%d,%d Vsync=%d,%d", hSyncOffset, hSyncWidth, vSyncOffset, vSyncWidth);
}

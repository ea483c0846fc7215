/*
 * Names console models by type number, tests which model the host is, and searches the output of
 * another program. The names come from one table, except that hw_type_name builds a PC's name from
 * the processor architecture the program was built for. The network option and panel queries
 * answer 0 whatever they are asked.
 */
#include "engine/show/settings/console_hardware.h"

#include <QProcess>
#include <QString>
#include <QSysInfo>
#include <algorithm>

#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"

PRODUCT own_product = PRODUCT_VENDREL;

static QString pc_name()
{
    const QString processor = QSysInfo::buildCpuArchitecture();
    const QString width = processor == "i386" ? "32 bit" : processor == "x86_64" ? "64 bit" : processor;
    return QString("PC (%1)").arg(width);
}

static const char *listed_name(int type)
{
    static constexpr struct {
        int type;
        const char *name;
    } names[] = {{10, "RK82"},      {13, "RK620"},   {14, "JB16"},   {15, "JB26"},   {16, "JB36"},
                 {17, "JBRack"},    {18, "RK52"},    {19, "RK72"},   {20, "RK320M"}, {21, "ZIVoza"},
                 {22, "JBDin"},     {23, "ZAVav"},   {24, "JB16+"},  {25, "JB26+"},  {26, "JB36+"},
                 {29, "Ardova PC"}, {30, "Sceniva"}, {31, "Vendrel"}};
    const auto *found = std::find_if(std::begin(names), std::end(names),
                                     [type](const auto &entry) { return entry.type == type; });
    // Numbers that the table lacks, such as 27, give "Unknown". The text is constant, so callers
    // must not free it.
    return found == std::end(names) ? "Unknown" : found->name;
}

QString hw_type_name(int type)
{
    // Only the low 16 bits count: 65546 is looked up as 10.
    return uint16_t(type) == PRODUCT_PC ? pc_name() : listed_name(uint16_t(type));
}

const char *console_model_name(int type)
{
    const uint16_t code = uint16_t(type);
    // Codes between these two stay unnamed here, while hw_type_name takes their names from the
    // table.
    const bool is_plus_model = code > PRODUCT_ZAVAV && code < PRODUCT_PC;
    return is_plus_model ? "Unknown" : listed_name(code);
}

void hw_type_name_to_buf(char *buffer, int size, int type)
{
    qstr_to_cbuf(hw_type_name(type), buffer, size_t(size));
}

QByteArray hw_product_id()
{
    return "ardova";
}

QByteArray hw_os_name()
{
    return QSysInfo::prettyProductName().toLatin1();
}

QString hw_setting_text(int)
{
    return {};
}

int hw_console_type_in_set()
{
    const int type = host_console_type();
    // The range test relies on the order of the PRODUCT values.
    return (type >= PRODUCT_JB36 && type <= PRODUCT_RK72) || type == PRODUCT_ZIVOZA || type == PRODUCT_JBDIN;
}

int hw_net_option_present(int)
{
    return 0;
}

int hw_panel_variant_a()
{
    return 0;
}

int hw_panel_variant_b()
{
    return 0;
}

int hw_panel_variant_c()
{
    return 0;
}

int hw_panel_variant_d(int)
{
    return 0;
}

int hw_run_and_find(const QString &program, const QByteArray &text)
{
    constexpr int WAIT_MS = 30000;
    QProcess process;
    process.start(program, {}, QIODevice::ReadOnly);
    bool found = false;
    // Only lines that are complete once the first output has arrived are searched. Text printed
    // later, or without a line end, isn't found.
    if (process.waitForStarted(WAIT_MS) && process.waitForReadyRead(WAIT_MS))
        while (process.canReadLine())
            found |= process.readLine().contains(text);
    // Destroying a QProcess kills a program that still runs, so it gets time to end first.
    process.waitForFinished(WAIT_MS);
    return found;
}

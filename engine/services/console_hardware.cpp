/*
 * Gives the display names of product types and answers questions about the hardware. A PC is
 * handled ahead of the table because its name is put together at run time. The option and panel
 * queries answer 0 whatever they are asked.
 */
#include "engine/services/console_hardware.h"

#include <QString>
#include <QSysInfo>
#include <algorithm>

#include "engine/foundation/text/text.h"

PRODUCT own_product = PRODUCT_VENDREL;

static QString pc_name()
{
    // This is the architecture Qt was built for, not that of the machine: a 32-bit build says "32
    // bit" on a 64-bit system too.
    const QString processor = QSysInfo::buildCpuArchitecture();
    const QString width = processor == "i386" ? "32 bit" : processor == "x86_64" ? "64 bit" : processor;
    return QString("PC (%1)").arg(width);
}

QString hw_type_name(int type)
{
    static constexpr struct {
        int type;
        const char *name;
    } names[] = {{10, "RK82"},    {13, "RK620"},  {14, "JB16"},  {15, "JB26"},   {16, "JB36"},
                 {17, "JBRack"},  {18, "RK52"},   {19, "RK72"},  {20, "RK320M"}, {21, "ZIVoza"},
                 {22, "JBDin"},   {23, "ZAVav"},  {24, "JB16+"}, {25, "JB26+"},  {26, "JB36+"},
                 {30, "Sceniva"}, {31, "Vendrel"}};
    if (type == PRODUCT_PC)
        return pc_name();
    const auto *found = std::find_if(std::begin(names), std::end(names),
                                     [type](const auto &entry) { return entry.type == type; });
    return found == std::end(names) ? "Unknown" : found->name;
}

void hw_type_name_to_buf(char *buffer, int size, int type)
{
    // The size must not be negative, as the cast would make it huge.
    qstr_to_cbuf(hw_type_name(type), buffer, size_t(size));
}

int hw_net_option_present(int)
{
    return 0;
}

int hw_panel_variant_a()
{
    return 0;
}

int hw_panel_variant_c()
{
    return 0;
}

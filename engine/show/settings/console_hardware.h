#pragma once
// What a console's hardware is and has. A PC has none of it.

#include "engine/foundation/vocabulary/product.h"

class QByteArray;
class QString;

extern PRODUCT own_product; // what this program is; Sceniva says so before it starts the engine

QString hw_type_name(int type); // a PRODUCT
void hw_type_name_to_buf(char *buffer, int size, int type);
const char *console_model_name(int type); // for the list of consoles on the network

QByteArray hw_product_id();
QByteArray hw_os_name();
QString hw_setting_text(int id);
int hw_console_type_in_set(); // whether the host is one of the models JB36 to RK72, ZIVoza or JBDin
int hw_net_option_present(int option);

// Consoles whose panels are laid out in another way.
int hw_panel_variant_a();
int hw_panel_variant_b();
int hw_panel_variant_c();
int hw_panel_variant_d(int index);

// Whether a line of what the program prints first holds the text. Each of its three waits may take 30
// seconds.
int hw_run_and_find(const QString &program, const QByteArray &text);

#pragma once
// What a console's hardware is and has. A PC has none of it.

#include "engine/foundation/vocabulary/product.h"

class QString;

extern PRODUCT own_product; // what this program is; Sceniva says so before it starts the engine

QString hw_type_name(int type); // a PRODUCT
void hw_type_name_to_buf(char *buffer, int size, int type);

int hw_net_option_present(int option);

// Consoles whose panels are laid out in another way.
int hw_panel_variant_a();
int hw_panel_variant_c();

#pragma once
// What a console's hardware has. A PC has none of it.

int hw_net_option_present(int option);

void hw_type_name_to_buf(char *buffer, int size, int type);

// Consoles whose panels are laid out in another way.
int hw_panel_variant_a();
int hw_panel_variant_c();

#pragma once
// What a console's hardware has. A PC has none of it.

int hw_net_option_present(int option);

#pragma once
// The console's set-up as the simplified consoles have it, and the switches of their settings pages.

void setup_profile_reset(int enabled_universes);

void remote_control_set(int on);
int remote_control_on();
void osc_set(int on);
int osc_on();
void rdm_options_normalise(); // RDM is on exactly when one of its functions is

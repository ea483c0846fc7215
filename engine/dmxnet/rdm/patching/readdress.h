// Addresses and heads of all devices in a universe.
#pragma once

// Gives the devices addresses one behind the other, from 1. With `skip_used` it leaves out the channels of
// heads that are no RDM device. 0 when they don't all fit.
int rdm_readdress_universe(int universe, int patch, int skip_used);
int rdm_readdress_universe_checked(int universe, int patch, int skip_used); // 0 without devices
int rdm_readdress_all(int patch, int skip_used);

// Moves devices whose channels overlap into the lowest gaps, with their heads. 0 when there is none.
int rdm_resolve_conflicts(int universe);

struct RdmFixResult {
    int fixed;
    int devices;
    int bits; // RdmRepatchBits
};

// Gives every responding device its head, at its address and in its mode.
RdmFixResult rdm_fix_universe(int universe, int retry_failed, int resolve);
RdmFixResult rdm_fix_universe_checked(int universe, int retry_failed, int resolve);
RdmFixResult rdm_fix_all(int retry_failed, int resolve);

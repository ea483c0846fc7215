/*
 * Checks what a setup reset keeps of the patch and the universes, how universes compete for an
 * output address, and how an IP address and mask are judged. The tests prepare global tables and
 * options and then compare exact results. Values not set in a test, such as the zero output
 * address in the takeover test, are taken as they stand.
 */
#include <arpa/inet.h>
#include <gtest/gtest.h>

#include "engine/console/profiles/address_check.h"
#include "engine/console/profiles/automations.h"
#include "engine/console/profiles/setup_profile.h"
#include "engine/console/profiles/universe_outputs.h"
#include "engine/patch/patching.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"
#include "tests/support/patch.h"

TEST(SetupProfile, TheEngineNeitherGrowsNorLosesAHead)
{
    // The reset asks for 4 universes. Two stay two, eight shrink to four, but a head at 2600 lies
    // in the sixth (2561-3072), so six remain. The channel count is one above the last channel
    // number.
    for (const auto [universes, head, left] : {std::array{2, 1, 2}, {8, 1, 4}, {8, 2600, 6}}) {
        const EmptyPatch patch(universes);
        patch_place_head(head, make_personality("Acme", "Dimmer", {{0}}), 1);
        setup_profile_reset(4);
        EXPECT_EQ(channel_count, left * 512 + 1);
    }
}

TEST(SetupProfile, UniversesKeepTheirOutputAndNothingElse)
{
    const EmptyPatch patch;
    for (int universe : {0, 1}) {
        uni_setup_flags[universe] = UF_SACN_OUT | UF_ARTNET_IN | UF_HOT_TAKEOVER | UF_CITP_VIS;
        uni_unicast_ip[universe] = 1;
        univ_set_out_address(universe, 0x123);
    }
    setup_profile_reset(1);
    // The input moves from Art-Net to sACN and takes the output's address 0x123. Universe 1 lies
    // beyond the requested single universe and is cleared.
    EXPECT_EQ(uni_setup_flags[0] & ~0xFFu, UF_ENABLED | UF_SACN_OUT | UF_SACN_IN | UF_HOT_TAKEOVER);
    EXPECT_EQ(univ_in_address(0), 0x123);
    EXPECT_FALSE(uni_unicast_ip[0] || uni_setup_flags[1] || univ_out_address(1));
    EXPECT_TRUE(univ_input_needs_address(1));

    autom_type(*(automation_list = alloc_automation())) = 45;
    // The first call changes state: bit 1 is set in its result and gone when the same call is
    // repeated.
    EXPECT_EQ(univ_follow_output(0), 3);
    EXPECT_EQ(univ_follow_output(0), 1);
}

TEST(SetupProfile, AnAddressIsOnlyTakenOverOnRequest)
{
    uni_setup_flags[1] = UF_ENABLED | UF_SACN_OUT;
    // Universe 1 already sends at address 0, so universe 3 clashes with it, while universe 1
    // doesn't clash with itself.
    EXPECT_EQ(univ_find_address_clash(UF_SACN_IN, 0, 3, 1), 1ull << 32 | 1);
    EXPECT_EQ(univ_find_address_clash(UF_SACN_OUT, 0, 1, 1), UNIV_NO_CLASH);
    EXPECT_EQ(univ_set_output(2, 0, 0, 0), 0); // another protocol
    // The result names the occupant, universe 1, whether or not the output moves. The last
    // argument decides that, so callers can't tell the two cases apart by the result.
    EXPECT_EQ(univ_set_output(3, 1, 1, 0), 1);
    EXPECT_TRUE(univ_has_output(1) && !univ_has_output(3));
    EXPECT_EQ(univ_set_output(3, 1, 1, 1), 1);
    EXPECT_TRUE(!univ_has_output(1) && univ_has_output(3));
}

TEST(SetupProfile, AnAddressCheckNamesTheProblemAndItsOctets)
{
    option_ip = inet_addr("2.0.0.1");
    option_subnet_mask = inet_addr("255.0.0.0");
    media_servers[4].flags = MEDIA_ENABLED;
    media_servers[4].address = inet_addr("2.0.0.2");
    const struct {
        const char *address, *mask;
        int flags;
        uint64_t result;
    } cases[] = {
        {"2.0.0.5", "255.0.0.0", 0, 0},
        {"2.0.0.2", "255.0.0.0", 0, 0x0E'00000001},
        {"2.0.0.5", "255.0.255.0", 0, 0x40'00000002},
        {"2.0.0.5", "255.255.0.0", 0, 0x20'00000010},
        {"2.0.0.5", "255.255.0.0", 1, 0x20'00000004},
        {"10.0.0.5", "255.0.0.0", 0, 0x01'00000008},
        {"2.255.255.255", "255.0.0.0", 0, 0x0E'00000020},
        {"192.168.1.10", "255.255.255.0", 1, 0x01'00000040},
        {"169.254.1.10", "255.255.0.0", 1, 0x03'00000060},
    };
    for (const auto &[address, mask, flags, result] : cases)
        EXPECT_EQ(ip_check(inet_addr(address), inet_addr(mask), 0, flags), result) << address << ' ' << mask;
    EXPECT_EQ(ip_find_free(0xFFFFFF, 0), inet_addr("2.0.0.3"));
    EXPECT_EQ(ip_find_free(1, inet_addr("2.0.0.2")), inet_addr("2.0.0.2"));
}

// The keypad's text for patching: COUNT or FIRST>LAST, then @ADDRESS, /STEP and *NUMBER.

#include <cstring>
#include <string>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/address_text.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"

namespace
{

constexpr size_t PATCH_TEXT_LENGTH = 160;

// read_heads fills in the count, number and step, read_start the start, the search and the extras.
// patch_command sets the default step and number beforehand, and they stay where the text gives
// none.
struct PatchRequest {
    int count = 1;
    int start = 0;
    int step = 0;
    int number = 0;
    bool find_space = false;
    std::string extras;
};

bool choose_generic_dimmer()
{
    for (const char *stem : {"Generic_Dimmer", "Generic Dimmer"})
        if (!chosen_personality &&
            pers_locate_hed_file(stem, chosen_personality_file, sizeof chosen_personality_file))
            chosen_personality = pers_load_file(chosen_personality_file);
    return chosen_personality;
}

// Expects `sign` on the sign itself and leaves it behind the number and its blanks, so the caller
// can read on from there.
int number_behind(const char *&sign)
{
    skip_blanks(++sign);
    const int number = scan_number(sign);
    skip_blanks(sign);
    return number;
}

// False when something else stands in front of the "@", such as an address without one.
bool read_heads(const char *text, PatchRequest &request)
{
    skip_blanks(text);
    const int leading = scan_number(text);
    skip_blanks(text);
    request.count = std::max(leading, 1);
    // "5>8" is 4 heads from number 5. "8>5" is one head with number 8, and so is ">8". A plain "5"
    // is a count of 5 with the default number.
    if (*text == '>') {
        const int last = number_behind(text);
        request.number = leading ? leading : last;
        request.count = leading && leading < last ? last - leading + 1 : 1;
    } else if (*text == '@' && option_theatre_patch) {
        request.number = leading ? leading : request.number;
        request.count = 1;
    }
    // The step may also stand behind the address, so the whole text is searched. Reading goes on
    // behind it only when the slash comes next, as in "4/20@1"; otherwise the "@" is still to be
    // checked.
    if (const char *slash = strchr(text, '/')) {
        request.step = number_behind(slash);
        text = *text == '/' ? slash : text;
    }
    return !*text || *text == '@';
}

// "+2-18+2-19/20": further addresses, and then the step, which read_heads has taken.
bool read_extras(const char *text, PatchRequest &request)
{
    // For "+2-18+2-19/20" the extras become "2-18+2-19", without the first plus. The rest may hold
    // just slashes, blanks and digits.
    const size_t length = strcspn(text, "/");
    if (length) {
        request.extras.assign(text + 1, length - 1);
        if (*text != '+' || !read_address_list(request.extras.c_str()))
            return false;
    }
    return text[length + strspn(text + length, "/ 0123456789")] == 0;
}

// False when what stands behind the "@" is no address.
bool read_start(const char *text, int default_start, int universe, PatchRequest &request)
{
    // Without a default start, space is searched from the first channel of the universe.
    request.find_space = !default_start;
    request.start = default_start ? default_start : int(address_index(universe, 1));
    const char *at = strchr(text, '@');
    if (!at)
        return true;
    skip_blanks(++at);
    // "4@" and "4@/20" name no address and keep the default start.
    if (!*at || *at == '/')
        return read_extras(at, request);
    const bool search = *at == '+';
    at += search;
    const std::optional<WrittenAddress> address = scan_address(at);
    request.start = address ? address->index(universe) : ADDRESS_INVALID;
    // An address that comes out as 0 turns the search on as well, which autoPatchHeads takes as
    // heads without output.
    request.find_space = search || !request.start;
    return request.start != ADDRESS_INVALID && read_extras(at, request);
}

int refuse_patch(const char *reason)
{
    cmd_report(reason, 1);
    return 0;
}

} // namespace

int patch_command(int default_start, int universe)
{
    std::string text(cmd_line, strnlen(cmd_line, PATCH_TEXT_LENGTH));
    sel_clear_all();
    if (!choose_generic_dimmer())
        return refuse_patch("Choose a personality first");
    const Personality *type = chosen_personality;

    PatchRequest request;
    request.step = std::max<int>(pers_channel_count(type), type->patch_footprint);
    request.number = patch_next_head_number(1);
    if (const size_t star = text.find('*'); star != std::string::npos) {
        const char *sign = &text[star];
        // A number that isn't valid leaves the default. The "*" part is then cut off, since the
        // readers below would refuse it.
        if (const int number = number_behind(sign); chan_valid(number))
            request.number = number;
        text.resize(star);
    }
    // For these types a bare text is an address: "2-17" becomes "1@2-17".
    if ((type->options & HEAD_OPTIONS_MULTI) && text.find('@') == std::string::npos)
        text.insert(0, "1@");
    if (!read_heads(text.c_str(), request))
        return refuse_patch("Invalid head no");
    const bool understood =
        read_start(text.c_str(), default_start, std::clamp(universe, 1, universe_count), request);
    // Tested before `understood`, so a count that is too high is reported first, even when the
    // address is wrong too.
    if (!chan_valid(request.count))
        return refuse_patch("Heads greater than number of channels");
    if (!understood || request.step >= channel_count)
        return refuse_patch("Invalid DMX channel");

    // Where editing isn't allowed here, the request is passed on with its values already read, the
    // same ones that autoPatchHeads would get.
    if (!sync_may_edit())
        return comms_forward_command(1, 0, PATCH_COMMAND_PATCH, request.count, request.start, request.step,
                                     request.number, request.find_space, 0, pers_hed_file_name(type),
                                     request.extras.c_str(), 0);
    return autoPatchHeads(request.count, request.start, request.step, request.number, request.find_space,
                          request.extras.c_str());
}

/*
 * Keeps a HeadState for the patched heads that have controllers, and finds out what changed by
 * comparing with what it saw last. A call of poll queues one pass in the event loop, which reads
 * the states back, hashes the selection and the fan options, and turns the differences into
 * signals and flags. Edits go the other way: they walk the selection, look up the state of the
 * head and write through it. The RGB space is shared by them all and may follow the selection, so
 * a new selection can convert the requested colours.
 */
#include "engine/palettes/colour/head_states.h"

#include <QTimer>
#include <set>

#include "engine/show/programmer/fan.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"

// Null controllers are allowed: there is then nothing to connect to, rebuildStates returns at once
// and the map stays empty.
HeadStates::HeadStates(HeadControllers *controllers) : controllers(controllers)
{
    if (controllers)
        connect(controllers, &HeadControllers::controllersChanged, this, &HeadStates::rebuildStates);
    rebuildStates();
}

// ---- Following the patch ----

void HeadStates::rebuildStates()
{
    if (!controllers)
        return;
    // With the map empty, checkPatchandUpdate finds nothing to keep and makes new states
    // throughout. Called by itself it keeps the states of unchanged heads, with the colours that
    // were requested there.
    states.clear();
    checkPatchandUpdate();
    poll();
}

void HeadStates::checkPatchandUpdate()
{
    // The new map is built aside. What hasn't been moved into it by the end belongs to heads that
    // are gone, and is dropped by the assignment.
    std::map<uint32_t, HeadState> present;
    for (const HeadRecord *head = patched_channels; head && controllers; head = head->next_patched) {
        // One state serves a whole head, so just the record at offset 0 counts.
        if (head->head_offset || (head->state & STATE_VDIM_RECORD))
            continue;
        const auto entry = controllers->sharedEntryFor(*head->personality);
        HeadState *known = stateFor(head->index);
        // A state is kept while both the head's change count and its shared entry are the same.
        // Its map node is moved, not copied, so pointers to it stay good. A changed head gets a
        // new state, and one without an entry gets none.
        if (known && known->headChangeCount == head->change_serial && known->entry == entry)
            present.insert(present.end(), states.extract(head->index));
        else if (entry)
            present.try_emplace(present.end(), head->index, head->index, entry);
    }
    states = std::move(present);
}

// The key is the first channel of a head, so callers that hold an element's record must pass its
// head_start. The pointer is good until the state is dropped or rebuilt.
HeadState *HeadStates::stateFor(uint32_t head)
{
    const auto found = states.find(head);
    return found == states.end() ? nullptr : &found->second;
}

const HeadState *HeadStates::stateFor(uint32_t head) const
{
    const auto found = states.find(head);
    return found == states.end() ? nullptr : &found->second;
}

// ---- Noticing changes ----

void HeadStates::poll()
{
    // Further calls before the event loop runs find the mark set and add no second pass.
    if (!std::exchange(pollPending, true))
        QTimer::singleShot(0, this, &HeadStates::pollImpl);
}

void HeadStates::pollImpl()
{
    // The mark is cleared before the work, so a poll from a slot called below queues another pass.
    if (!std::exchange(pollPending, false))
        return;
    uint32_t changes = 0;
    for (auto &[head, state] : states) {
        changes |= state.update();
        // A stale head ends the pass before a signal goes out. The rebuild is queued because it
        // clears the map that this loop is walking, and it polls again itself.
        if (changes & HeadState::Stale) {
            QTimer::singleShot(0, this, &HeadStates::rebuildStates);
            return;
        }
    }
    checkSelection();
    checkFanOptions();
    if (changes & HeadState::ActualColourChanged)
        emit actualColoursChanged();
    if (changes & HeadState::ColourChangedOutside)
        emit colourChangedOutsideHeadState();
    if (changes & HeadState::FramingReadBack)
        emit framingBladesChangedOutsideHeadState();
    // The bits are followed one at a time. With flags 0x3 and just the colour still in the
    // programmer, the first call changes nothing and the second gives 0x1 and emits.
    const auto follow = [this](Flags flag, bool on) { setFlags(on ? flags | flag : flags & ~flag); };
    follow(ColourInProgrammer, changes & HeadState::SelectedColourInProgrammer);
    follow(FramingInProgrammer, changes & HeadState::SelectedFramingInProgrammer);
}

// FNV-1, from the most significant byte.
template <typename Number> static void add_to_hash(uint64_t &hash, Number number)
{
    constexpr uint64_t prime = 0x100000001b3;
    // The 16-bit number 0x1234 goes in as 0x12, then 0x34. Multiplying before each byte makes the
    // order of the numbers count.
    for (int byte = sizeof number; byte-- > 0;)
        hash = hash * prime ^ uint8_t(number >> 8 * byte);
}

void HeadStates::checkSelection()
{
    // The member starts with the same value, so an empty selection on the first pass is no change.
    uint64_t hash = emptyHash;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected) {
        add_to_hash(hash, record->index);
        // This makes a change of subselection show although the list of selected heads is the
        // same.
        add_to_hash(hash, int64_t(sel_takes_part(record)));
    }
    if (std::exchange(selectionHash, hash) == hash)
        return;
    // The fixture space comes from the selection, so it is brought up to date before listeners
    // hear of the new selection.
    updateRgbSpace();
    emit selectionChanged();
}

void HeadStates::checkFanOptions()
{
    uint64_t hash = emptyHash;
    for (uint16_t setting :
         {fan_active, fan_shape, fan_option_flags, fan_repeat, fan_group_size, fan_spread_mode, fan_blocks})
        add_to_hash(hash, setting);
    if (std::exchange(fanOptionsHash, hash) != hash)
        emit fanOptionsChanged();
}

void HeadStates::setFlags(Flags value)
{
    if (std::exchange(flags, value) != value)
        emit flagsChanged(value);
}

// ---- The selection ----

std::pair<HeadState *, int> HeadStates::firstSelectedState()
{
    SelectionIterator iterator;
    const HeadRecord *record = selection_iter_begin(iterator, selected_heads).first;
    HeadState *state = record ? stateFor(record->head_start) : nullptr;
    return {state, state ? record->element : 0};
}

void HeadStates::forEachSelectedHead(const std::function<void(HeadState &)> &function)
{
    // Neighbouring records of one head give one call: head starts 10, 10, 20 call the function for
    // 10 and 20. Elements that are subselected out are passed over before they are remembered.
    uint32_t head = 0;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected) {
        if ((record->state & STATE_SUBSELECT_OUT) ||
            std::exchange(head, record->head_start) == record->head_start)
            continue;
        if (HeadState *state = stateFor(head))
            function(*state);
    }
}

void HeadStates::forEachSelected(const ElementFunction &function)
{
    SelectionIterator iterator;
    for (selection_iter_begin(iterator, selected_heads); iterator.record; selection_iter_next(iterator))
        if (HeadState *state = stateFor(iterator.record->head_start))
            function(*state, iterator.record->element, iterator.record->index);
}

void HeadStates::forEachSelectedFanned(const ElementFilter &filter, const FannedFunction &function)
{
    // The fan needs the number of items before it can place the first, so they are collected
    // beforehand.
    std::vector<std::pair<HeadState *, int>> items;
    forEachSelected([&](HeadState &state, int element, uint32_t channel) {
        if (!fan_active || filter(state, element, channel))
            items.emplace_back(&state, element);
    });
    FanRange fan;
    head_states_pass(fan, uint32_t(items.size()),
                     [&](uint32_t item) { return FanKey(items[item].first->headIndex, items[item].second); });
    FanPosition place;
    for (head_state_iter_init(place, fan, false); place.item < fan.count; head_state_iter_next(place))
        function(*items[place.item].first, items[place.item].second, fan_active ? place.share() : 1.0);
    poll();
}

int HeadStates::selectionAccuracy()
{
    // The set ends up with no, one or two values: nothing selected, all alike, or mixed.
    std::set<bool> accurate;
    forEachSelectedHead([&](HeadState &state) { accurate.insert(state.entry->anyAccurate); });
    if (accurate.size() != 1)
        return accurate.empty() ? NothingSelected : SomeAccurate;
    return *accurate.begin() ? AllAccurate : NoneAccurate;
}

std::vector<ColourControllerPtr> HeadStates::selectedControllers()
{
    std::vector<ColourControllerPtr> found;
    forEachSelected([&](HeadState &state, int element, uint32_t) {
        if (ColourControllerPtr controller = controllers_element_controller(*state.entry, element))
            found.push_back(std::move(controller));
    });
    return found;
}

GamutOutline HeadStates::selectionGamut()
{
    const auto found = selectedControllers();
    return found.empty() ? GamutOutline() : found.front()->gamut;
}

std::unordered_map<uint64_t, GamutOutline> HeadStates::selectionGamuts()
{
    std::unordered_map<uint64_t, GamutOutline> gamuts;
    // Elements with the same gamut share a hash, and the first one stays.
    for (const ColourControllerPtr &controller : selectedControllers())
        gamuts.try_emplace(controller->gamut.hash, controller->gamut);
    return gamuts;
}

// ---- The RGB space ----

CctColour HeadStates::whiteBalance() const
{
    constexpr XyPair daylight = {0.3127f, 0.3290f};
    return overridesWhite() ? white
                            : colour_xyY_to_cct(colour_value_set(rgbSpace ? rgbSpace->white : daylight, 1));
}

RgbSpacePtr HeadStates::withOwnWhite(const RgbSpacePtr &space) const
{
    if (!space || !overridesWhite())
        return space;
    const XyYColour point = colour_cct_to_xyY(white);
    // The space is shared with its controllers, so the white is set in a copy.
    auto balanced = std::make_shared<RgbSpace>(*space);
    rgbspace_set_white(*balanced, {point.x, point.y});
    return balanced;
}

void HeadStates::setRgbSpaceType(RgbSpaceType type)
{
    if (std::exchange(rgbSpaceType, type) != type)
        updateRgbSpace();
}

void HeadStates::updateRgbSpace()
{
    RgbSpacePtr space;
    // A fixed type ignores the selection. The fixture type takes the space of the first selected
    // element with a controller, or null without one.
    if (rgbSpaceType != RGBSPACE_FIXTURE)
        space = rgbspace_for_type(rgbSpaceType);
    else if (const auto found = selectedControllers(); !found.empty())
        space = found.front()->rgbSpace;
    const RgbSpacePtr before = std::exchange(rgbSpace, withOwnWhite(space));
    if (before == rgbSpace)
        return;
    bool changed = false;
    // All states are converted, not just selected ones, as they share the space in which their
    // requests are read.
    for (auto &[head, state] : states)
        changed |= state.convertRequestedColours(before, rgbSpace);
    if (changed)
        emit actualColoursChanged();
    emit rgbSpaceChanged();
}

// ---- The program's instance ----

static QPointer<HeadStates> states_instance;

HeadStates *head_states_instance()
{
    return states_instance;
}

void head_states_create()
{
    head_controllers_create();
    if (states_instance)
        return;
    // The controllers must exist by now, since the constructor connects to them.
    states_instance = new HeadStates(head_controllers_instance());
    QObject::connect(head_controllers_instance(), &QObject::destroyed, [] { delete states_instance; });
}

void head_states_setup()
{
    head_states_create();
    head_controllers_instance()->updateAll();
    states_instance->poll();
}

void head_controllers_refresh()
{
    if (!states_instance)
        return;
    // The entries come first, because checkPatchandUpdate compares the states with them.
    head_controllers_instance()->updateAll();
    states_instance->checkPatchandUpdate();
}

void head_states_reset_colour_space()
{
    if (!states_instance)
        return;
    states_instance->setWhiteBalance({}, false);
    states_instance->setRgbSpaceType(RGBSPACE_FIXTURE);
}

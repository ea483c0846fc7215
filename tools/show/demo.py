"""The demo show: Sceniva follows the console, and a person lights, drags and prints."""
import math
import re
import time
from pathlib import Path

from show.programs import WORK, Failure, output_of, wait_for
from show.sceniva import WINDOW_SIZE, show_view, wait_for_sync
from show.screen import (activate, click, is_blue, is_grey, pixels, places_of, window_called, windows_called,
                         xdotool)

# Places in Sceniva's window
STAGE = (200, 250, 800, 620)
DESIGN_MODE_BUTTON = (87, 56)
PLOT_MARGIN = (860, 120, 960, 680)  # beside the stage: the red axis crosses it
PLOT_FRONT = (340, 600, 960, 682)  # the desk stands here alone
SIDEBAR_WIDTH = 300
DESK = "Front of house"
PARS = 7  # their group
CUE = 90
FREE_CHANNELS = 300  # behind the heads of the first universe
PDF_BUTTON = (245, 507)  # in the dialog "Reports"


def light_the_stage(console, window):
    def is_dark():
        picture = pixels(window, STAGE)
        return len(places_of(picture, is_grey)) > 5000 and not places_of(picture, is_blue)

    wait_for("the stage is drawn, unlit", is_dark)
    console.ask("look Blue fan")
    wait_for("the stage is lit in blue", lambda: len(places_of(pixels(window, STAGE), is_blue)) > 5000)
    console.ask("clear")
    wait_for("the stage is dark again", is_dark)


def light_of(window):
    """Where the stage is bright."""
    return set(places_of(pixels(window, STAGE), lambda red, green, blue: min(red, green) > 120))


def move_lamps_of_a_cue(console, window):
    """A cue that was recorded by group lights the same lamps after they got other addresses."""
    lamps = dict(re.findall(r"^ *(\d+)  PAR \d+ +(\d+-\d+)", console.ask("list"), re.MULTILINE))
    console.ask(f"key G{PARS}@100")
    console.ask(f"record {CUE}")
    console.ask("clear")
    wait_for("the stage is dark before the cue", lambda: not light_of(window))
    console.ask(f"look {CUE}")
    before = wait_for("the cue lights the stage", lambda: light_of(window))
    console.ask("clear")
    for lamp, address in lamps.items():
        universe, channel = address.split("-")
        console.ask(f"readdress {lamp} {universe}-{int(channel) + FREE_CHANNELS}")
    wait_for("the stage is dark after the move", lambda: not light_of(window))
    console.ask(f"look {CUE}")
    wait_for("the cue lights the moved lamps", lambda: len(before & light_of(window)) > 0.9 * len(before))
    console.ask("clear")


def row_of_axis(window):
    reds = places_of(pixels(window, PLOT_MARGIN), lambda red, green, blue: red > green + 80)
    return reds and reds[0][1]


def settled(measure):
    """What it gives, if that stays the same: the plot is fitted to its new place in steps."""
    before = measure()
    time.sleep(0.5)
    return before if measure() == before else None


def desk_on_console(console):
    """Its x and z in metres."""
    place = re.search(rf"{DESK} +at +(\S+) +\S+ +(\S+)", console.ask("stage"))
    return float(place[1]), float(place[2])


def desk_in_plot(console, window):
    """Its middle and the length of a metre, once the sidebar has pushed the plot aside."""
    outline, axis = places_of(pixels(window, PLOT_FRONT), is_grey), row_of_axis(window)
    if not outline or not axis:
        return None
    x, y = ((min(values) + max(values)) // 2 for values in zip(*outline))
    desk_x, desk_z = desk_on_console(console)
    metre = (y - axis) / desk_z
    middle_of_plot = (SIDEBAR_WIDTH + WINDOW_SIZE[0]) / 2
    return (x, y, metre) if abs(x - desk_x * metre - middle_of_plot) < 40 else None


def drag_in_the_plot(console, window):
    show_view("Plot View")
    wait_for("the plot is drawn", lambda: row_of_axis(window))
    click(window, *DESIGN_MODE_BUTTON)
    x, y, metre = wait_for("the plot is in design mode",
                           lambda: settled(lambda: desk_in_plot(console, window)))
    from_x, from_z = desk_on_console(console)
    right, up = -3, 2
    xdotool("mousemove", "--window", window, x, y, "mousedown", 1)
    for part in (0.25, 0.5, 0.75, 1):
        way = part * metre
        xdotool("mousemove", "--window", window, round(x + right * way), round(y - up * way))
    xdotool("mouseup", 1)
    wait_for("the console has the desk where it was dropped",
             lambda: math.dist(desk_on_console(console), (from_x + right, from_z - up)) < 0.15)


def write_paperwork(console):
    pdf = WORK / "paperwork.pdf"
    xdotool("key", "ctrl+p")
    dialog = window_called("^Reports$")
    activate(dialog)
    click(dialog, *PDF_BUTTON)
    activate(window_called("^Create PDF"))
    xdotool("key", "ctrl+a", "type", pdf)
    xdotool("key", "Return")
    wait_for("the paperwork is written", lambda: pdf.exists() and not windows_called("^Reports$"))
    text = output_of("pdftotext", "-layout", pdf, "-").decode()
    heads = re.findall(r"^ *(\d+) .*? (\d+)-(\d+)\b", console.ask("list"), re.MULTILINE)
    missing = [number for number, universe, channel in heads
               if not re.search(rf"^\s*{number} .*\b0*{universe}-0*{channel}\b", text, re.MULTILINE)]
    if missing or not heads:
        raise Failure(f"of the console's {len(heads)} heads, the paperwork lacks these: {' '.join(missing)}")
    listed = re.search(rf"{DESK} +\((\S+), (\S+)\)", text)
    if not listed or math.dist([float(listed[1]), float(listed[2])], desk_on_console(console)) > 0.1:
        raise Failure("the paperwork doesn't have the desk at its new place")


def objects_in(show):
    """The records of a show file's heads, items, groups, palettes and grids."""
    return set(re.findall(r"^[LHGFR],.*?;$", show.read_text("latin-1"), re.MULTILINE | re.DOTALL))


def open_another_show(console, sceniva):
    name = "show/screen.shw"
    console.ask(f"load {name}")
    wait_for_sync(console)
    console.ask("truss Spare 8")
    console.ask("save all")
    there, here = Path(console.ask(f"path {name}").strip()), sceniva.home / "Documents/Ardova" / name
    wait_for("Sceniva saves the console's show", lambda: "Spare" in here.read_text("latin-1"))
    wait_for("both have saved the same show", lambda: objects_in(here) == objects_in(there))

"""The long run: Sceniva and Vendrel stay, the console changes between the two shows, and nobody rests."""
import itertools
import time

from show.demo import DESIGN_MODE_BUTTON, desk_on_console, drag_in_the_plot, light_the_stage
from show.programs import Console, wait_for
from show.sceniva import show_view, start_sceniva, wait_for_sync
from show.screen import activate, click, window_called, xdotool
from show.steadiness import Watch
from show.video import play_a_clip, receive_the_pixel_map, set_levels, show_a_text, start_vendrel

ACT_MINUTES = 5
LOOKS = ["Doors", "Crossing", "Ballad", "Drum solo", "Two colours", "Finale"]
OTHER_MEDIA = [2, 3, 4, 5, 6]
SPARE_LIGHTS = range(901, 907)
PROTOCOLS = itertools.cycle(["sACN", "Art-Net"])  # the console sends both


def play_for(minutes):
    watch = Watch()
    vendrel = start_vendrel()
    sceniva = window = None
    acts = max(2, round(minutes / ACT_MINUTES))
    shows = itertools.cycle([("demo", light_and_edit), ("screen", play_media)])
    for show, play in itertools.islice(shows, acts):
        console = Console(show)
        if not sceniva:
            sceniva, window = start_sceniva(console, "sceniva")
        wait_for_sync(console)
        watch.begin_act(show)
        end = time.monotonic() + minutes * 60 / acts
        while time.monotonic() < end:
            play(console, window)
            console.ask("drop")
            wait_for_sync(console)
        console.stop()
    watch.judge()
    sceniva.stop()
    vendrel.stop()


def light_and_edit(console, window):
    light_the_stage(console, window)
    for look in LOOKS:
        console.ask(f"look {look}")
        time.sleep(2)
    console.ask("clear")
    rig_and_strike(console)
    place = desk_on_console(console)
    drag_in_the_plot(console, window)
    xdotool("key", "ctrl+z")
    wait_for("the drag is undone", lambda: desk_on_console(console) == place)
    click(window, *DESIGN_MODE_BUTTON)
    show_view("3D View")


def rig_and_strike(console):
    """A truss with lights comes, moves and goes."""
    console.ask("truss Spare 8")
    console.ask(f"patch Generic_Fresnel 5-1 {SPARE_LIGHTS[0]} {len(SPARE_LIGHTS)}")
    numbers = " ".join(map(str, SPARE_LIGHTS))
    console.ask(f"hang Spare {numbers}")
    console.ask(f"select {numbers}")
    console.ask("locate")
    for _ in range(4):
        console.ask("move Spare 0 -0.5 0.5")
        time.sleep(0.5)
    console.ask("clear")
    for number in SPARE_LIGHTS:
        console.ask(f"unpatch {number}")
    console.ask("delete Spare")


def play_media(console, window):
    play_a_clip(console, window)
    receive_the_pixel_map()
    show_a_text(console, window)
    set_levels(console, {51: 0})
    for file in OTHER_MEDIA:
        set_levels(console, {123: file})
        time.sleep(2)
    receive_dmx_by(next(PROTOCOLS), window)


def receive_dmx_by(protocol, scenivas_window):
    """In Vendrel's settings, which take effect at once."""
    vendrel = window_called("^Vendrel$")
    activate(vendrel)
    xdotool("key", "alt+f", "s")
    activate(window_called("^Settings$"))
    xdotool("key", "Tab", "type", protocol)
    xdotool("key", "Escape")
    activate(scenivas_window)

"""Sceniva and its window."""
from show.programs import Installed, wait_for
from show.screen import activate, size_of, window_called, xdotool

WINDOW_SIZE = (1000, 700)
VIEWS = {"3D View": 2, "Plot View": 3}  # how far down they are in the menu "Window"


def start_sceniva(console, name):
    sceniva = Installed("sceniva", name)
    window = wait_for_sync(console)
    xdotool("windowsize", window, *WINDOW_SIZE, "windowmove", window, 20, 40)
    wait_for("Sceniva's window has its size", lambda: size_of(window) == WINDOW_SIZE)
    activate(window)
    return sceniva, window


def wait_for_sync(console):
    window = window_called("^Sceniva: Synced to Test console")
    wait_for("the console has Sceniva in step", lambda: "in step" in console.ask("links"))
    return window


def show_view(name):
    xdotool("key", "alt+w", *["Down"] * VIEWS[name], "Return")

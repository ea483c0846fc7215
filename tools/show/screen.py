"""What a person does with the mouse and the keyboard, and sees on the screen."""
import math
import os
import re

from show.programs import Failure, output_of, wait_for


def xdotool(*words):
    return output_of("xdotool", *words).decode()


def windows_called(title):
    return xdotool("search", "--onlyvisible", "--name", title).split()


def window_called(title):
    return wait_for(f"a window is called '{title}'", lambda: windows_called(title))[0]


def activate(window):
    wait_for("the window has the keyboard",
             lambda: xdotool("windowactivate", window, "getactivewindow").strip() == window)


def size_of(window):
    geometry = re.search(r"Geometry: (\d+)x(\d+)", xdotool("getwindowgeometry", window))
    return geometry and (int(geometry[1]), int(geometry[2]))


def click(window, x, y):
    xdotool("mousemove", "--window", window, x, y, "click", 1)


def grab(source, target):
    return output_of("ffmpeg", "-v", "error", "-y", "-f", "x11grab", "-draw_mouse", 0, *source,
                     "-i", os.environ["DISPLAY"], "-frames:v", 1, *target)


def pixels(window, area):
    """The colours of an area (left, top, right, bottom) of a window, by their places in the window."""
    left, top, right, bottom = area
    width, height = right - left, bottom - top
    data = grab(["-window_id", window, "-grab_x", left, "-grab_y", top, "-video_size", f"{width}x{height}"],
                ["-f", "rawvideo", "-pix_fmt", "rgb24", "-"])
    if len(data) != 3 * width * height:
        raise Failure("the window can't be photographed")
    places = ((x, y) for y in range(top, bottom) for x in range(left, right))
    return dict(zip(places, zip(data[0::3], data[1::3], data[2::3])))


def places_of(picture, test):
    return [place for place, colour in picture.items() if test(*colour)]


def near(wanted):
    return lambda *colour: math.dist(colour, wanted) < 70


def is_grey(red, green, blue):
    return red > 40 and max(red, green, blue) - min(red, green, blue) < 10


def is_blue(red, green, blue):
    return blue > red + 40

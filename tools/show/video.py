"""The show with a screen: Vendrel plays to Sceniva's stage and to LED pixels."""
import select
import socket

from show.programs import Installed, wait_for
from show.screen import near, pixels, places_of, window_called

# The clip has six bars of colour, and the number of its frame in the middle.
BARS = [(255, 0, 0), (0, 255, 0), (255, 255, 0), (0, 0, 255), (255, 0, 255), (0, 255, 255)]
WHITE = (255, 255, 255)
# Where they are on the screen of Sceniva's stage.
SCREEN_BARS = (352, 445, 648, 480)
SCREEN_COUNTER = (450, 400, 550, 440)
SCREEN_TEXT = (352, 358, 648, 392)

# Levels by channel; docs/guide.md has the list. The dimmers come last.
CLIP = {122: 10, 123: 1, 127: 255, 128: 255, 129: 255, 132: 2, 101: 255}  # 10/1, to its end, in a loop
TEXT = {69: 10, 70: 7, 51: 255}

PIXEL_UNIVERSE = 20
PIXEL_MAP = f"{PIXEL_UNIVERSE},0,{len(BARS)},1,0,0.8,1,0.04\n"  # one pixel near the foot of each bar
ARTNET_BROADCASTS = ("10.77.0.255", 6454)
ARTDMX = b"Art-Net\0\0\x50"


def start_vendrel():
    vendrel = Installed("vendrel", "vendrel", host=["on-peer"], files={"pixmaps.csv": PIXEL_MAP})
    # Both of its windows first, or they would come to lie over Sceniva's.
    window_called("^Vendrel Full")
    window_called("^Vendrel$")
    return vendrel


def set_levels(console, levels):
    for channel, level in levels.items():
        console.ask(f"level {channel} {level}")


def white_places(window, area):
    return places_of(pixels(window, area), near(WHITE))


def play_a_clip(console, window):
    def shows_bars():
        picture = pixels(window, SCREEN_BARS)
        bars = [places_of(picture, near(colour)) for colour in BARS]
        if min(map(len, bars)) < 300:
            return False
        middles = [sum(x for x, _ in bar) / len(bar) for bar in bars]
        return middles == sorted(middles)

    numbers = set()

    def counts():
        numbers.add(tuple(white_places(window, SCREEN_COUNTER)))
        return len(numbers) >= 5

    set_levels(console, CLIP)
    wait_for("the clip is on Sceniva's screen", shows_bars)
    wait_for("the clip runs", counts)


def receive_the_pixel_map():
    def bars_arrive():
        while select.select([listener], [], [], 0)[0]:
            packet = listener.recv(1024)
            if packet.startswith(ARTDMX) and int.from_bytes(packet[14:16], "little") == PIXEL_UNIVERSE:
                levels = packet[18:]
                if all(near(colour)(*levels[3 * i:3 * i + 3]) for i, colour in enumerate(BARS)):
                    return True
        return False

    # Bound to the broadcast address it takes no packet away from Sceniva, which has the same port.
    with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as listener:
        listener.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
        listener.bind(ARTNET_BROADCASTS)
        wait_for("the colours of the bars arrive by Art-Net", bars_arrive)


def show_a_text(console, window):
    wait_for("the screen has no text yet", lambda: len(white_places(window, SCREEN_TEXT)) < 50)
    set_levels(console, TEXT)
    wait_for("the text is on Sceniva's screen", lambda: 300 < len(white_places(window, SCREEN_TEXT)) < 4000)

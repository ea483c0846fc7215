"""Thirty cues on Vendrel, as an audience sees and hears them.

Every medium has a colour of its own, and those with sound play one steady tone, each cue at another level. So the
film tells what was shown at any time, and a cue has only two lawful pictures: the one before and its own.
"""
import math
import os
import re
import statistics
import subprocess
import time
from pathlib import Path

from show.film import Film, install_vendrel, start_vendrel, values

FOLDER = 20
PICTURE = (220, 180, 200, 80)  # on the screen, in the middle of the output
TEXT = (220, 430, 200, 25)     # where the text goes, below any wide picture
APART = 0.04                   # seconds that sound and picture may be
HOLD = 1.4                     # of each cue
DARK = (16, 128, 128)

TONE = "aevalsrc='0.5*sin(2*PI*1000*t)|0.5*sin(2*PI*1000*t)':s=44100:d=20"
MJPEG = '-c:v mjpeg -q:v 6 -pix_fmt yuvj420p'
PCM = '-c:a pcm_s16le'
# file: colour, size, pictures a second, how it is stored
MEDIA = {
    '001_red.mov': ('red', '640x360', 25, f'{MJPEG} {PCM}'),
    '002_green.mp4': ('green', '1280x720', 25, '-c:v libx264 -preset fast -g 250 -bf 3 -pix_fmt yuv420p'),
    '003_blue.png': ('blue', '640x360', 0, ''),
    '004_yellow.jpg': ('yellow', '6000x4000', 0, ''),
    '005_magenta.mov': ('magenta', '1920x1080', 25, f'{MJPEG} {PCM}'),
    '006_cyan.mov': ('cyan', '241x321', 30, MJPEG),
    '007_orange.mov': ('orange', '480x640', 50, MJPEG),
    '008_white.mov': ('white', '640x360', 24, f'{MJPEG} {PCM}'),
}
SOUND, WORDS = 9, 11


class Desk:
    """Sends levels by Art-Net from another host, again every 30 ms, until the next ones come."""
    SENDER = '''
import os, select, socket, sys
s = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
s.setsockopt(socket.SOL_SOCKET, socket.SO_BROADCAST, 1)
levels = bytes(512)
while True:
    if select.select([0], [], [], 0.03)[0]:
        levels = os.read(0, 512)
        if not levels:
            break
    s.sendto(b"Art-Net\\0\\0\\x50\\0\\x0e\\0\\0\\0\\0\\2\\0" + levels, ("10.77.0.255", 6454))
'''

    def __init__(self):
        self.process = subprocess.Popen(['on-peer', 'python3', '-c', self.SENDER], stdin=subprocess.PIPE, bufsize=0)

    def send(self, levels):
        data = bytearray(512)
        for channel, level in levels.items():
            data[channel - 1] = level
        self.process.stdin.write(data)

    def end(self):
        self.process.stdin.close()
        self.process.wait()


# ---- Levels, by channel -------------------------------------------------------------------------------------
OUTPUT = {1: 255, 2: 128, 4: 128, 6: 128, 8: 128, 10: 128, 13: 255, 14: 255, 15: 255,
          26: 255, 27: 255, 32: 255, 33: 255, 34: 255, 35: 255, 36: 255, 37: 255, 41: 255}


def layer(number, file, mode=2, **values):
    """A media layer that shows a file. Gain 26 is as loud as recorded."""
    names = {'intensity': 1, 'x': 2, 'red': 14, 'green': 15, 'blue': 16, 'effect': 17, 'gain': 41}
    first = 100 + 50 * (number - 1)
    levels = {1: 255, 2: 128, 4: 128, 6: 128, 8: 128, 10: 128, 14: 255, 15: 255, 16: 255, 22: FOLDER if file else 0,
              23: file, 27: 255, 28: 255, 29: 255, 30: 153, 31: 153, 32: mode, 35: 255, 42: 128}
    levels.update({names[name]: value for name, value in values.items()})
    return {first + channel: level for channel, level in levels.items()}


def text(file, direction=0):
    """One line at the foot of the output."""
    levels = {1: 255, 2: 128, 4: 72, 6: 128, 8: 13, 10: 128, 12: 255, 13: 255, 14: 255, 18: 255, 19: FOLDER, 20: file,
              22: 1, 23: direction, 24: 153, 25: 153}
    return {50 + channel: level for channel, level in levels.items()}


def quick(file, transition=0, seconds=0.0):
    return {1: 255, 2: FOLDER, 3: file, 4: transition, 5: int(seconds), 6: int(seconds % 1 * 255), 7: 2}


# What each cue is, and its levels.
FULL = [
    ('a clip with sound', layer(1, 1, gain=26)),
    ('a film', layer(1, 2)),
    ('a still', layer(1, 3)),
    ('a clip with soft sound', layer(1, 5, gain=5)),
    ('a clip with loud sound', layer(1, 1, gain=26)),
    ('a large photo', layer(1, 4)),
    ('a clip of an odd size', layer(1, 6)),
    ('a sound file at once with its level', layer(1, 6) | layer(2, SOUND, gain=26)),
    ('a soft sound file', layer(1, 3) | layer(2, SOUND + 1, mode=10, gain=5)),
    ('a fast clip, half bright', layer(1, 7, intensity=128)),
    ('a text', layer(1, 7, intensity=128) | text(WORDS)),
    ('a clip with a text that scrolls', layer(1, 8, gain=13) | text(WORDS, direction=3)),
    ('the next text', layer(1, 2) | text(WORDS + 1, direction=1)),
    ('a clip through red glass', layer(1, 8, green=0, blue=0, gain=13)),
    ('a clip in the dark', layer(1, 5, intensity=0, gain=26)),
    ('the next one lit', layer(1, 1, gain=26)),
    ('a clip over it', layer(1, 1, gain=26) | layer(2, 6)),
    ('both change', layer(1, 2) | layer(2, 5, gain=13)),
    ('a still over it', layer(1, 1, gain=26) | layer(2, 3)),
    ('the same again, black and white', layer(1, 1, gain=26) | layer(2, 3, effect=1)),
    ('the lower one changes, the upper one goes', layer(1, 8, gain=13)),
    ('another layer takes over', layer(2, 5, gain=5)),
    ('a sound file instead', layer(1, 7) | layer(3, SOUND, gain=13)),
]
DISSOLVE, DOWN, LEFT, RIGHT, UP = range(5)
QUICK = [  # no wipe goes along an edge that a picture leaves black
    ('a clip', quick(1)),
    ('a cut', quick(2)),
    ('a cut to a photo', quick(4)),
    ('a cut after it', quick(6)),
    ('a wipe down', quick(7, DOWN, 0.5)),
    ('a wipe up', quick(6, UP, 0.5)),
    ('a dissolve', quick(5, DISSOLVE, 0.5)),
    ('a wipe to the left', quick(8, LEFT, 0.5)),
    ('a wipe to the right', quick(2, RIGHT, 0.5)),
    ('a cut at the end', quick(1)),
]


# ---- Media --------------------------------------------------------------------------------------------------
def make_media(vendrel):
    folder = f'{vendrel}/show/media/{FOLDER:03}_Cues'
    os.makedirs(folder)
    lines = []

    def add(name, width=1, height=1, frames=1, rate=0):
        lines.append(f'{FOLDER},{int(name[:3])},thumb_txt.jpg,{name[4:]},{width},{height},{frames},{rate},{name},1\n')

    def draw(name, *arguments):
        subprocess.run(['ffmpeg', '-nostdin', '-v', 'error', '-y', *arguments, f'{folder}/{name}'], check=True)

    for name, (colour, size, rate, encoder) in MEDIA.items():
        source = ['-f', 'lavfi', '-i', f'color={colour}:s={size}:r={rate or 25}:d=20']
        if PCM in encoder:
            source += ['-f', 'lavfi', '-i', TONE]
        draw(name, *source, *(encoder.split() if rate else ['-frames:v', '1']))
        add(name, *size.split('x'), 20 * rate or 1, rate)
    for number in (SOUND, SOUND + 1):
        draw(f'{number:03}_tone.wav', '-f', 'lavfi', '-i', TONE)
        add(f'{number:03}_tone.wav')
    for number, lines_of_text in ((WORDS, 30), (WORDS + 1, 1)):
        name = f'{number:03}_words.txt'
        with open(f'{folder}/{name}', 'w') as file:
            file.write('\n'.join(['█' * 60] * lines_of_text))
        add(name)
    with open(f'{vendrel}/show/media/index.csv', 'a') as index:
        index.writelines(lines)


# ---- What was seen and heard --------------------------------------------------------------------------------
def distance(a, b):
    return math.dist(a, b)


def between(rows, start, end):
    return [row[1:] for row in rows if start <= row[0] < end]


def steady(rows, end):
    """What a cue has come to just before it ends."""
    last = between(rows, end - 0.4, end)
    return tuple(statistics.median(column) for column in zip(*last)) if last else None


def off_the_way(colour, old, new):
    """How far a colour is from any mixture of two others: a picture may be grabbed while it is being replaced."""
    way = [b - a for a, b in zip(old, new)]
    length = sum(part * part for part in way)
    share = sum((c - a) * part for c, a, part in zip(colour, old, way)) / length if length else 0
    share = min(max(share, 0), 1)
    return distance(colour, [a + share * part for a, part in zip(old, way)]), share


class Judge:
    def __init__(self, report):
        self.areas = {name: values(f'{report}.{name}', 'YAVG', 'UAVG', 'VAVG') for name in ('picture', 'text')}
        self.sound = values(f'{report}.sound', 'Peak_level')
        self.faults = []

    def complain(self, cue, what):
        self.faults.append(f'{cue}: {what}')

    def check_pictures(self, cue, area, start, end, fades):
        """Gives when the new picture was there, or nothing when it is the same."""
        rows = self.areas[area]
        old, new = steady(rows, start), steady(rows, end)
        if not old or not new:
            self.complain(cue, 'nothing was filmed')
            return None
        seen, changed = 0, None
        for now, *colour in (row for row in rows if start <= row[0] < end):
            off, share = off_the_way(colour, old, new)
            if not fades and off > 12:
                self.complain(cue, f'{area} {[round(c) for c in colour]} at {1000 * (now - start):.0f} ms, between '
                                   f'{[round(c) for c in old]} and {[round(c) for c in new]}')
            if fades and area == 'picture' and distance(colour, DARK) < 12:
                self.complain(cue, f'{area} black at {1000 * (now - start):.0f} ms')
            if share < seen - 0.3 and distance(old, new) > 12 and not fades:
                self.complain(cue, f'the old {area} is back at {1000 * (now - start):.0f} ms')
            seen = max(seen, share)
            if changed is None and share > 0.5:
                changed = now
        return changed if distance(old, new) > 12 else None

    def check_sound(self, cue, start, end, picture):
        def volume(level):
            return 10 ** (level / 20) if level > -60 else 0

        old, new = (volume((steady(self.sound, at) or (-99,))[0]) for at in (start, end))
        heard = [(row[0], volume(row[1])) for row in self.sound if start <= row[0] < end]
        # Close to its picture one layer's sound may end while another's begins.
        loudest = max((level for now, level in heard if not picture or abs(now - picture) > APART), default=0)
        if loudest > 1.1 * max(old, new) + 0.001:
            self.complain(cue, f'sound of {loudest:.3f} between {old:.3f} and {new:.3f}')
        if abs(old - new) < 0.001:
            return ''
        # From the last moment of the old level to the first of the new one.
        left = max((now for now, level in heard if abs(level - old) < 0.1 * old + 0.001), default=start)
        reached = next((now for now, level in heard if abs(level - new) < 0.1 * new + 0.001), end)
        times = [left - (picture or start), reached - (picture or start)]
        if picture and max(map(abs, times)) > APART:
            self.complain(cue, f'the sound changes from {1000 * times[0]:.0f} to {1000 * times[1]:.0f} ms after the '
                               f'picture')
        return f', sound {old:.3f} to {new:.3f} from {1000 * times[0]:+.0f} to {1000 * times[1]:+.0f} ms'

    def check(self, cue, start, end, fades):
        words = self.check_pictures(cue, 'text', start, end, fades)
        picture = self.check_pictures(cue, 'picture', start, end, fades)
        sound = self.check_sound(cue, start, end, None if fades else picture or words)
        came = [f'{1000 * (at - start):.0f} ms' if at else 'the same' for at in (picture, words)]
        print(f'{came[0]:>8}, text {came[1]:>8}: {cue}{sound}', flush=True)


def play(report, cues, common, fades=lambda levels: False):
    """Plays them one after the other, and gives what was wrong."""
    desk = Desk()
    desk.send(common | cues[0][1])
    time.sleep(HOLD + 2)
    film = Film(report, {'picture': PICTURE, 'text': TEXT}, rate=50)
    time.sleep(2)
    starts = []
    for _, levels in cues[1:] + cues[:1]:
        starts.append(time.time())
        desk.send(common | levels)
        time.sleep(HOLD)
    starts.append(time.time())
    time.sleep(1)
    film.end()
    desk.end()
    judge = Judge(report)
    for (name, levels), start, end in zip(cues[1:] + cues[:1], starts, starts[1:]):
        judge.check(name, start, end, fades(levels))
    return judge.faults


def choose_quick_mode(vendrel):
    """In the settings of its last run."""
    windowed, quick_mode = 0x80, 0x800
    status = next(Path(vendrel).rglob('vestatus.dat'))
    status.write_text(re.sub('E1,(.{8})', lambda match: f'E1,{int(match[1], 16) | windowed | quick_mode:08x}',
                             status.read_text('latin-1')), 'latin-1')


def play_cues(folder):
    """The first ones in full mode, with 50 channels a layer, the others in quick mode, which has transitions."""
    vendrel = f'{folder}/vendrel'
    install_vendrel(vendrel)
    make_media(vendrel)
    faults = []
    for quick_mode in (False, True):
        if quick_mode:
            choose_quick_mode(vendrel)
        program = start_vendrel(vendrel)
        try:
            time.sleep(8)
            if quick_mode:
                faults += play(f'{folder}/quick', QUICK, {}, lambda levels: levels[5] + levels[6] > 0)
            else:
                faults += play(f'{folder}/full', FULL, OUTPUT)
        finally:
            program.terminate()
            program.wait()
    return faults

"""Films Vendrel's output and records its sound, with the same clock."""
import os
import re
import shutil
import subprocess
import sys
import time

TOP = os.path.dirname(os.path.dirname(os.path.dirname(os.path.abspath(__file__))))
BINARIES = os.environ.get('SHOW_BIN', f'{TOP}/build/release/bin')  # with the sanitizers it is too slow to keep time


def start_sound_server(folder):
    """A PulseAudio with one device that plays to nobody, and can be listened to."""
    os.environ.update(PULSE_RUNTIME_PATH=folder, XDG_RUNTIME_DIR=folder, PULSE_SERVER=f'unix:{folder}/native')
    server = subprocess.Popen(
        ['pulseaudio', '-n', '--exit-idle-time=-1', '--use-pid-file=no',
         '-L', f'module-native-protocol-unix socket={folder}/native auth-anonymous=1',
         '-L', 'module-null-sink sink_name=measured'], stderr=subprocess.DEVNULL)
    for _ in range(100):
        if subprocess.run(['pactl', 'info'], capture_output=True).returncode == 0:
            # While nobody listens, the device takes sound only every other second.
            listener = subprocess.Popen(['parec', '-d', 'measured.monitor', '--rate=44100', '--latency-msec=10'],
                                        stdout=subprocess.DEVNULL)
            time.sleep(1)
            return [server, listener]
        time.sleep(0.05)
    sys.exit('PulseAudio does not start')


def install_vendrel(folder):
    for name in ('user/firmware', 'show/heads', 'log'):
        os.makedirs(f'{folder}/{name}')
    for name in ('show/media', 'thumbs'):
        shutil.copytree(f'{TOP}/data/user/{name}', f'{folder}/{name}')
    shutil.copy(f'{BINARIES}/vendrel', folder)  # it looks for its media beside itself, and for ffmpeg
    os.symlink(shutil.which('ffmpeg'), f'{folder}/ffmpeg')


def start_vendrel(folder):
    environment = dict(os.environ, HOME=folder, XDG_DATA_HOME=folder, XDG_CONFIG_HOME=folder, XDG_CACHE_HOME=folder,
                       ASAN_OPTIONS='detect_leaks=0')
    with open(f'{folder}/out', 'w') as out:
        return subprocess.Popen([f'{folder}/vendrel'], cwd=folder, env=environment, stdout=out, stderr=out)


class Film:
    """Writes a line for each picture of each area (x, y, width, height), and for each millisecond of sound."""

    def __init__(self, report, areas, rate=100):
        left, top = (min(area[i] for area in areas.values()) for i in (0, 1))
        right, bottom = (max(area[i] + area[i + 2] for area in areas.values()) for i in (0, 1))
        pictures = f'[1:v]split={len(areas)}' + ''.join(f'[{name}]' for name in areas)
        for name, (x, y, width, height) in areas.items():
            pictures += (f';[{name}]crop={width}:{height}:{x - left}:{y - top}:exact=1,scale=16:8:flags=neighbor,'
                         f'format=yuv444p,settb=1/1000000,signalstats,metadata=print:file={report}.{name}[{name}out]')
        self.process = subprocess.Popen(
            ['ffmpeg', '-nostdin', '-v', 'fatal', '-copyts',
             '-thread_queue_size', '4096', '-f', 'pulse', '-sample_rate', '44100', '-fragment_size', '1764',
             '-i', 'measured.monitor',
             '-thread_queue_size', '4096', '-f', 'x11grab', '-framerate', str(rate), '-draw_mouse', '0',
             '-video_size', f'{right - left}x{bottom - top}', '-grab_x', str(left), '-grab_y', str(top),
             '-i', os.environ['DISPLAY'],
             '-filter_complex',
             f'[0:a]asetnsamples=44,asettb=1/1000000,astats=metadata=1:reset=1,'
             f'ametadata=print:key=lavfi.astats.Overall.Peak_level:file={report}.sound[a];{pictures}',
             '-map', '[a]', *(word for name in areas for word in ('-map', f'[{name}out]')), '-f', 'null', '-'])

    def end(self):
        self.process.terminate()
        self.process.wait()


def values(path, *keys):
    """(seconds, value of each key) for every picture or millisecond."""
    rows, now, found = [], 0, {}
    for line in open(path):
        if match := re.search(r'pts:(\S+)', line):
            now, found = float(match[1]) / 1e6, {}
        elif match := re.search(r'\.(\w+)=(\S+)', line):
            found[match[1]] = float(match[2])
            if match[1] == keys[-1]:
                rows.append((now, *(found[key] for key in keys)))
    return rows

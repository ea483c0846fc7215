"""What the programs hold while a long show goes on, and whether it grows."""
import contextlib
import itertools
import re
import threading
import time
from collections import defaultdict
from pathlib import Path

from show.programs import WORK, Failure, running

SECONDS_BETWEEN = 30
# By so much a program may hold more in the last act of a show than in the second one.
MOST_GROWTH = {"MB": 30, "descriptors": 3, "threads": 1}


def held_by(pid):
    process = Path(f"/proc/{pid}")
    private = re.findall(r"^Private_\w+: +(\d+) kB", (process / "smaps_rollup").read_text(), re.MULTILINE)
    return (round(sum(map(int, private)) / 1024), len(list((process / "fd").iterdir())),
            len(list((process / "task").iterdir())))


class Watch:
    """Samples all programs that run. What they hold depends on the show, so each show has its own figures."""

    def __init__(self):
        self.show = None
        self.acts = defaultdict(list)  # of a program and show: the samples of each act
        threading.Thread(target=self.sample, daemon=True).start()

    def begin_act(self, show):
        self.show = show
        for program in running:
            self.acts[program.name, show].append([])

    def sample(self):
        with open(WORK / "figures.csv", "w", buffering=1) as table:
            print("second,show,program", *MOST_GROWTH, sep=",", file=table)
            for second in itertools.count(SECONDS_BETWEEN, SECONDS_BETWEEN):
                time.sleep(SECONDS_BETWEEN)
                for program in list(running):
                    acts = self.acts.get((program.name, self.show))
                    if not acts:
                        continue
                    with contextlib.suppress(OSError):  # it may be ending
                        held = held_by(program.process.pid)
                        acts[-1].append(held)
                        print(second, self.show, program.name, *held, sep=",", file=table)

    def judge(self):
        """Tells the most that each program held in the last act of a show, and by how much that was more than in
        the second one."""
        grown = []
        for (program, show), acts in self.acts.items():
            acts = [act for act in acts if act]
            if len(acts) < 3:
                continue
            first, last = ([max(column) for column in zip(*act)] for act in (acts[1], acts[-1]))
            words = [f"{after:.0f} {what} ({after - before:+.0f})"
                     for before, after, what in zip(first, last, MOST_GROWTH)]
            print(f"{program:15} {show:7}", ", ".join(words), flush=True)
            if any(after - before > most for before, after, most in zip(first, last, MOST_GROWTH.values())):
                grown.append(f"{program} in the show '{show}'")
        if grown:
            raise Failure("these hold more and more: " + ", ".join(grown))

"""The programs of a show: each has a home of its own, and has to end with status 0 and without complaints."""
import os
import re
import select
import shutil
import subprocess
import time
from pathlib import Path

TOP = Path(__file__).resolve().parent.parent.parent
INSTALL = TOP / "build/install"
BIN = Path(os.environ.get("SHOW_BIN", TOP / "build/release/bin")).resolve()
WORK = TOP / "build/check-show"
PATIENCE = int(os.environ.get("SHOW_PATIENCE", 120))  # seconds for any one condition

LOG_LINE = re.compile(r"[\d.]+ (?P<level>\w) .{8} (?P<text>.*)")
EXPECTED_ERRORS = re.compile(
    # Sceniva, at every start
    r"Visualiser View (created|init)|Using RGBA texture format|Renderer target sync not set"
    # Sceniva, when a busy machine keeps its window or a frame back
    r"|waitForGUI\(\) has waited|(Prepare|Render|Import) thread timed out"
    # Vendrel, when a busy machine makes it drop frames or open media late
    r"|(\[.\] )?(Frame too late|(Missed|Video synch missed|Already stalled, missed) \d+ frames)"
    r"|\[.\] Can't open '.*': already opening '"
    # Vendrel, without a sound card
    r"|\[.\] (No device for rate|Audio format not supported by backend)|Audio device \d+ doesn't open")
EXPECTED_OUTPUT = re.compile(
    r"ardova\.colour\.gamutworker: Generated gamut|Using \d+ threads$"
    # Vendrel, without a sound card
    r"|ALSA lib |PulseAudioService: pa_context_connect\(\) failed$"
    # Qt, when it asks about a dialog that the window manager has just closed
    r"|qt\.qpa\.xcb: QXcbConnection: XCB error: 3 \(BadWindow\)")


class Failure(Exception):
    pass


running = []


def wait_for(what, condition):
    """Gives the first true value of the condition."""
    deadline = time.monotonic() + PATIENCE
    while not (value := condition()):
        for program in running:
            if program.process.poll() is not None:
                raise Failure(f"{program.name} ended with status {program.process.returncode} before {what}")
        if time.monotonic() > deadline:
            raise Failure(f"waited {PATIENCE} s for this: {what}")
        time.sleep(0.2)
    return value


def output_of(*command):
    return subprocess.run([str(word) for word in command], stdin=subprocess.DEVNULL, capture_output=True,
                          timeout=PATIENCE).stdout


class Program:
    """A running program with a home of its own, which is also its working directory."""

    def __init__(self, name, command, **streams):
        self.name = name
        self.home = WORK / name
        self.home.mkdir(exist_ok=True)
        self.home.chmod(0o700)  # Qt wants that of a runtime directory
        self.output = self.home / "output.txt"
        environment = {key: value for key, value in os.environ.items() if not key.startswith("XDG_")}
        environment.update(HOME=str(self.home), XDG_RUNTIME_DIR=str(self.home), MESA_DEBUG="1")
        with open(self.output, "w") as output:
            streams = {"stdin": subprocess.DEVNULL, "stdout": output, "stderr": output, **streams}
            self.process = subprocess.Popen(command, cwd=self.home, env=environment, **streams)
        running.append(self)

    def expect_clean_end(self):
        """Status 0, no error in its log, and nothing printed that isn't known to be harmless."""
        running.remove(self)
        try:
            wait_for(f"{self.name} ends", lambda: self.process.poll() is not None)
        finally:
            self.process.kill()
        if self.process.returncode:
            raise Failure(f"{self.name} ended with status {self.process.returncode}")
        lines = [line for log in self.home.rglob("*.log") for line in log.read_text("latin-1").splitlines()]
        entries = [entry for line in lines if (entry := LOG_LINE.match(line))]
        if not entries:
            raise Failure(f"{self.name} wrote no log")
        complaints = [entry[0] for entry in entries
                      if entry["level"] in "FE" and not EXPECTED_ERRORS.match(entry["text"])]
        complaints += [line for line in self.output.read_text("latin-1").splitlines()
                       if not EXPECTED_OUTPUT.match(line)]
        if complaints:
            raise Failure("\n".join([f"{self.name} complained:", *complaints[:50]]))


class Console(Program):
    def __init__(self, show):
        name = f"console-{show}"
        super().__init__(name, ["on-peer", BIN / "test_console", "--copy", INSTALL / "user", "--show",
                                f"show/{show}.shw", "--log", WORK / name / "console.log"],
                         stdin=subprocess.PIPE, stdout=subprocess.PIPE, bufsize=0)

    def ask(self, command):
        """Gives what the console prints before its "ok"."""
        self.process.stdin.write(f"{command}\n".encode())
        answer = ""
        while not (end := re.search(r"^(ok|refused: .*)\n", answer, re.MULTILINE)):
            ready = select.select([self.process.stdout], [], [], PATIENCE)[0]
            if not ready or not (part := self.process.stdout.read(4096)):
                raise Failure(f"the console doesn't answer '{command}'")
            answer += part.decode()
        if end[1] != "ok":
            raise Failure(f"'{command}' was {end[1]}")
        return answer[:end.start()]

    def stop(self):
        self.process.stdin.close()
        self.expect_clean_end()


class Installed(Program):
    """Sceniva or Vendrel at its first start. It runs in a copy, so that nothing is left in build/install."""

    def __init__(self, program, name, host=(), files=None):
        home = WORK / name
        for folder in ("user", "update"):
            shutil.copytree(INSTALL / folder, home / folder)
        shutil.copy(BIN / program, home)
        shutil.copy(INSTALL / "ffmpeg", home, follow_symlinks=False)
        for file, text in (files or {}).items():
            (home / file).write_text(text)
        super().__init__(name, [*host, f"./{program}"])

    def stop(self):
        self.process.terminate()
        self.expect_clean_end()

"""Where the player is put to the test: a screen, a sound card and a home folder that nothing else uses."""
import os, subprocess, sys

top = os.path.dirname(os.path.dirname(os.path.dirname(os.path.abspath(__file__))))
sys.path.append(os.path.join(top, "measure"))
from desk import Desk


def media_in(folder, program):
    """All films and music in the folder and below it."""
    endings = tuple(subprocess.run([program, "types"], stdout=subprocess.PIPE, text=True, check=True).stdout.split())
    names = [os.path.join(place, name) for place, _, names in os.walk(folder) for name in names]
    found = sorted(name for name in names if name.lower().endswith(endings))
    return found or sys.exit(f'"{folder}" holds no films and no music.')


class Yard(Desk):
    """A desk whose window manager does nothing by itself."""

    def start(self, *command):
        if command == ("openbox",):
            rules = os.path.join(self.folder, "openbox.xml")
            with open(rules, "w") as file:
                file.write('<openbox_config xmlns="http://openbox.org/3.4/rc"><keyboard/><mouse/><menu/></openbox_config>')
            command += ("--config-file", rules)
        return super().start(*command)

    def home(self, name):
        """A new home folder. Its programs stand in for those that would lead out of the player."""
        home = os.path.join(self.folder, name)
        programs = os.path.join(home, "bin")
        for folder in programs, os.path.join(home, "tmp"): os.makedirs(folder)
        for program in "xdg-open", "systemctl", "xdg-mime", "xdg-settings":
            with open(os.path.join(programs, program), "w") as file: file.write('#!/bin/sh\necho "$0 $*" >&2\n')
            os.chmod(os.path.join(programs, program), 0o755)
        return home

    def environment(self, home):
        return dict(self.env, HOME=home, XDG_CONFIG_HOME=home, TMPDIR=home + "/tmp", PATH=home + "/bin:" + os.environ["PATH"],
                    ASAN_OPTIONS="detect_stack_use_after_return=0:max_allocation_size_mb=2048",
                    UBSAN_OPTIONS="print_stacktrace=1:halt_on_error=1",
                    LSAN_OPTIONS=f"suppressions={os.path.dirname(os.path.abspath(__file__))}/leaks.txt:print_suppressions=0")

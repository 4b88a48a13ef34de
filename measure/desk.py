"""A screen with a window manager, a sound card and a home folder, all of a measurement's own."""
import os, shutil, signal, subprocess, sys, tempfile, time


def end(process):
    if process.poll() is None:
        os.killpg(process.pid, signal.SIGTERM)
        try: process.wait(3)
        except subprocess.TimeoutExpired: os.killpg(process.pid, signal.SIGKILL); process.wait()


class Desk:
    def __enter__(self):
        signal.signal(signal.SIGTERM, lambda *_: sys.exit(1)) # so that nothing is left running
        folder = self.folder = tempfile.mkdtemp(prefix="desk")
        self.display = f":{200 + os.getpid() % 700}"
        self.pixels = os.path.join(folder, "Xvfb_screen0") # the screen's memory, as a file
        self.env = dict(os.environ, DISPLAY=self.display, HOME=folder, XDG_CONFIG_HOME=folder, XDG_RUNTIME_DIR=folder,
                        LC_ALL="C.UTF-8", PULSE_SERVER=f"unix:{folder}/sound.sock", SDL_AUDIODRIVER="pulseaudio")
        self.servers = [
            self.start("Xvfb", self.display, "-screen", "0", "1280x720x24", "-nolisten", "tcp", "-fbdir", folder),
            self.start("pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no", "--disable-shm=yes",
                       f"--load=module-native-protocol-unix socket={folder}/sound.sock auth-anonymous=1",
                       "--load=module-null-sink sink_name=card")]
        time.sleep(1.5)
        self.servers.append(self.start("openbox"))
        time.sleep(0.5)
        return self

    def start(self, *command):
        return subprocess.Popen(command, env=self.env, stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL,
                                stderr=subprocess.DEVNULL, start_new_session=True)

    def __exit__(self, *_):
        for server in reversed(self.servers): end(server)
        shutil.rmtree(self.folder, ignore_errors=True)

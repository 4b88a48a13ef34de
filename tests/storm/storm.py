"""./fuzz storm: the whole player under random use, one life after another. Every life has a seed of its own, counted from
the first. What went wrong is shown with the steps before it; the whole record stays in the build folder."""
import functools, http.server, os, random, re, shutil, signal, subprocess, sys, threading, time, urllib.parse

from yard import Yard, media_in

LIFE = 120 # seconds
PATIENCE = 240 # more, until it must have ended
FAULT = re.compile(r"^.*(ERROR: \w+Sanitizer|runtime error:|A FAULT:|A fault:|terminate called|has no fence).*", re.M)


class Quiet(http.server.SimpleHTTPRequestHandler):
    def log_message(self, *_): pass

    def handle(self):
        try: super().handle()
        except OSError: pass # the player wanted no more


def serve(folder):
    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), functools.partial(Quiet, directory=folder))
    threading.Thread(target=server.serve_forever, daemon=True).start()
    return f"http://127.0.0.1:{server.server_port}/"


def prepare(home, samples, program):
    """Copies, since the player may change and delete them; some get subtitles and lists."""
    media = os.path.join(home, "media")
    shutil.copytree(samples, media, ignore_dangling_symlinks=True)
    subprocess.run(["chmod", "-R", "u+w", media], check=True)
    films = media_in(media, program)
    for film in films[::3]:
        with open(os.path.splitext(film)[0] + ".srt", "w") as file:
            file.writelines(f"{i + 1}\n00:00:{i:02},000 --> 00:00:{i:02},900\n<i>Line</i> {i}\n한 줄\n\n" for i in range(20))
    for film in films[1::5]:
        with open(os.path.splitext(film)[0] + ".smi", "w") as file:
            file.write("<SAMI><BODY>" + "".join(f"<SYNC Start={i}00><P Class=KRCC><b>{i}</b><br>둘" for i in range(99)) + "</SAMI>")
    with open(media + "/all.m3u", "w", errors="surrogateescape") as file: file.write("\n".join(films))
    subprocess.run(["zip", "-q0", media + "/some.zip", *films[:4]], check=True)
    return media, films


def live(yard, program, seed, seconds, samples, record):
    """One life. What went wrong, or None."""
    home = yard.home(f"life{seed}")
    media, films = prepare(home, samples, program)
    address = serve(media)
    addresses = [address + urllib.parse.quote(os.path.relpath(name, media)) for name in films[::9]]
    with open(record, "w") as file:
        player = subprocess.Popen(["dbus-run-session", "--", program, "live", str(seed), str(seconds), media, *addresses],
                                  env=yard.environment(home), stdin=subprocess.DEVNULL, stdout=file, stderr=file, start_new_session=True)
        try: code = player.wait(seconds + PATIENCE)
        except subprocess.TimeoutExpired: code = "nothing: it goes on"
        finally:
            if player.returncode is None: os.killpg(player.pid, signal.SIGKILL); player.wait()
    shutil.rmtree(home, ignore_errors=True)
    with open(record, errors="replace") as file: text = file.read()
    found = FAULT.search(text)
    if found: return found[0]
    return None if code == 0 and "has ended well" in text else f"it ended with {code}"


def main(program, samples, seconds=1800, seed=None):
    media_in(samples, program) # or it ends here
    seed = int(seed) if seed else random.randrange(1, 1000000)
    end = time.monotonic() + int(seconds)
    records = os.path.join(os.path.dirname(os.path.dirname(program)), "records")
    os.makedirs(records, exist_ok=True)
    faults = lives = 0
    print(f"The seed is {seed}.", flush=True)
    with Yard() as yard:
        while (left := end - time.monotonic()) > 5:
            record = os.path.join(records, f"{seed}.txt")
            fault = live(yard, program, seed, int(min(left, LIFE)), samples, record)
            lives += 1
            if fault:
                faults += 1
                with open(record, errors="replace") as file: before = file.read().split(fault)[0].splitlines()[-12:]
                print(f"\nSeed {seed}: {fault}\n  " + "\n  ".join(before) + f"\nThe record is {record}", flush=True)
            seed += 1
    print(f"{lives} lives, {faults} with a fault.")
    return faults > 0


sys.exit(main(*sys.argv[1:]))

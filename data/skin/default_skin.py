"""The default skin: its colours, its pictures and its layouts.

All measures are pixels at 100 %. A picture is a function that paints on a canvas of the stated size;
at 200 % the same function paints on a canvas that is scaled by two.
"""

import math
import re

import cairo
import numpy as np

from symbols import GRID, SYMBOLS

# ---------------------------------------------------------------- colours and measures

HOUSE = "#211F1D"       # every surface
PLATE = "#3A3631"       # under a symbol that the mouse is over
WELL = "#151413"        # under a symbol that is being pressed
LINE = "#524D46"        # a line without light
DIM = "#6E6860"         # a symbol that can't be used now
GREY = "#CBC5BC"        # a symbol at rest
WHITE = "#F6F3EC"       # a symbol under the mouse; text in lists
LAMP = "#F2B340"        # what is on, and where you are
INK = "#2A2216"         # text on lamp light

TEXT = "#ECEAE7"        # labels and bars keep their colour under every theme, so they are neutral
QUIET = "#A9A6A2"
SHADE = "#6F6C68"

FONT = "Noto Sans CJK KR"
PEN = 2
RADIUS = 4

THEMES = {              # hue in degrees, colour (64 = as drawn)
    "Lamp": (0, 64), "Coral": (28, 56), "Rose": (48, 46), "Violet": (146, 44), "Sky": (-165, 46),
    "Mint": (-112, 40), "Leaf": (-64, 40), "Moon": (0, 0),
}


def rgb(colour):
    return tuple(int(colour[i:i + 2], 16) / 255 for i in (1, 3, 5))


# ---------------------------------------------------------------- brushes

def trace(c, path):
    words = iter(re.findall(r"[A-Z]|-?[\d.]+", path))
    take = lambda n: [float(next(words)) for _ in range(n)]
    for command in words:
        if command == "M":
            c.move_to(*take(2))
        elif command == "L":
            c.line_to(*take(2))
        elif command == "H":
            c.line_to(*take(1), c.get_current_point()[1])
        elif command == "V":
            c.line_to(c.get_current_point()[0], *take(1))
        elif command == "C":
            c.curve_to(*take(6))
        elif command == "A":
            x, y, radius, start, end = take(5)
            c.arc(x, y, radius, math.radians(start), math.radians(end))
        elif command == "O":
            c.new_sub_path()
            c.arc(*take(3), 0, 2 * math.pi)
            c.close_path()
        elif command == "R":
            c.rectangle(*take(4))
        elif command == "Z":
            c.close_path()


def symbol(c, name, x, y, colour):
    c.save()
    c.translate(x, y)
    c.set_source_rgb(*rgb(colour))
    c.set_line_width(PEN)
    c.set_line_join(cairo.LINE_JOIN_ROUND)
    for stroke in SYMBOLS[name].split(";"):
        kind, path = stroke.split(None, 1)
        c.new_path()
        trace(c, path)
        if kind == "solid":
            c.fill_preserve()
        c.stroke()
    c.restore()


def block(c, x, y, width, height, colour):
    c.rectangle(x, y, width, height)
    c.set_source_rgb(*rgb(colour))
    c.fill()


def plate(c, x, y, width, height, colour):
    c.new_path()
    for turn, (cx, cy) in enumerate(((x + width - RADIUS, y + height - RADIUS), (x + RADIUS, y + height - RADIUS),
                                     (x + RADIUS, y + RADIUS), (x + width - RADIUS, y + RADIUS))):
        c.arc(cx, cy, RADIUS, turn * math.pi / 2, (turn + 1) * math.pi / 2)
    c.close_path()
    c.set_source_rgb(*rgb(colour))
    c.fill()


def lamp(c, x, y, radius, colour, turn=0):
    """Half a disc that hangs from a line. Turned by 270 degrees it sits on the right of an upright line."""
    c.new_path()
    c.arc(x, y, radius, math.radians(turn), math.radians(turn + 180))
    c.close_path()
    c.set_source_rgb(*rgb(colour))
    c.fill()


def disc(c, x, y, radius, colour):
    c.new_path()
    c.arc(x, y, radius, 0, 2 * math.pi)
    c.set_source_rgb(*rgb(colour))
    c.fill()


# ---------------------------------------------------------------- pictures

PICTURES = {}           # file name: (width, height, frames, paint, what it is)


def picture(name, width, height, frames, paint, what):
    PICTURES[name] = (width, height, frames, paint, what)


def button(name, mark, width=40, height=40, switch=False, rest=GREY, on=None, ground=None,
           order=("rest", "off", "over", "on")):
    """Four frames side by side: at rest, not now, under the mouse, pressed or on."""
    sx, sy = (width - GRID) // 2, (height - GRID) // 2

    def paint(c):
        if ground:
            block(c, 0, 0, 4 * width, height, ground)
        for frame, look in enumerate(order):
            x = frame * width
            if look == "over":
                plate(c, x + 2, 2, width - 4, height - 4, PLATE)
            elif look == "on" and not switch and order[3] == "on":
                plate(c, x + 2, 2, width - 4, height - 4, WELL)
            elif look == "on":
                block(c, x + width // 2 - 6, height // 2 + 13, 12, 2, LAMP)
            colour = {"rest": rest, "off": DIM, "over": WHITE, "on": LAMP}[look]
            symbol(c, on if look == "on" and on else mark, x + sx, sy, colour)

    picture(name + ".bmp", 4 * width, height, 4, paint, "switch" if switch else "button")


REST, HELD = (7, LAMP), (8, WHITE)


def lying(name, height, order, what):
    """Line, lit line and lamp of a lying slider; the line runs along the upper edge."""
    def lamps(c):
        for n, (radius, colour) in enumerate(order):
            block(c, n * 16 + 8 - radius, 0, 2 * radius, 4, colour)
            lamp(c, n * 16 + 8, 4, radius, colour)

    picture(name + "Line.bmp", 16, height, 1, lambda c: block(c, 0, 0, 16, 4, LINE), what + ": line")
    picture(name + "Lit.bmp", 16, height, 1, lambda c: block(c, 0, 0, 16, 4, LAMP), what + ": lit line")
    picture(name + "Lamp.bmp", 32, height, 2, lamps, what + ": lamp")


def upright(line, lit, name, width, order, colour, what):
    """The same standing up. Nothing can hang there, so a small whole disc sits on the line."""
    def discs(c):
        for n, (radius, light) in enumerate(order):
            disc(c, n * width + width / 2, 8, radius, light)

    picture(line, width, 16, 1, lambda c: block(c, width // 2 - 2, 0, 4, 16, LINE), what + ": line")
    picture(lit, width, 16, 1, lambda c: block(c, width // 2 - 2, 0, 4, 16, colour), what + ": lit line")
    picture(name, 2 * width, 16, 2, discs, what + ": disc")


def house(c):
    c.set_source_rgb(*rgb(HOUSE))
    c.paint()


def edged(width, height, *sides):
    """The surface of a window that may lie on the film: a line of one pixel, two at 200 %, runs along these sides."""
    def paint(c):
        house(c)
        scale = c.user_to_device_distance(1, 1)[0]
        line = max(1, math.floor(scale)) / scale
        for x, y, w, h in (dict(left=(0, 0, line, height), right=(width - line, 0, line, height),
                                top=(0, 0, width, line), bottom=(0, height - line, width, line))[side] for side in sides):
            block(c, x, y, w, h, LINE)
    return paint


def stage(c):
    """While nothing plays: a line across a dark stage, one lamp, and its light on the floor."""
    target = c.get_target()
    width, height = target.get_width(), target.get_height()
    y, x = np.mgrid[0:height, 0:width] * (960 / width)
    x = x - 479.5
    below = np.maximum(y - 100, 1)
    reach = 20 + below * 0.64
    cone = np.clip((reach - np.abs(x)) / (reach * 0.6), 0, 1)
    cone = cone * cone * (3 - 2 * cone) * (0.42 * np.exp(-below / 110) + 0.10) * (y >= 99.5)
    cone *= np.clip(1 - (y - 396) / 44, 0, 1)
    floor = np.clip(1 - np.hypot(x / 262, (y - 408) / 52), 0, 1)
    floor = floor * floor * (3 - 2 * floor) * 0.36
    halo = np.exp(-np.hypot(x, y - 106) / 26) * 0.40 * (y >= 99.5)
    light = 1 - np.exp(-(cone + floor + halo) * 1.15)
    light = light[:, :, None] * np.array([0.62, 0.83, 1.0]) * 255           # blue, green, red
    light += np.random.default_rng(1).uniform(0, 1, light.shape)            # keeps the fall-off free of steps
    data = np.zeros((height, width, 4), np.uint8)
    data[:, :, :3] = np.clip(light, 0, 255)
    data[:, :, 3] = 255
    c.save()
    c.identity_matrix()
    c.set_source_surface(cairo.ImageSurface.create_for_data(data, cairo.FORMAT_ARGB32, width, height))
    c.paint()
    c.restore()
    fade = cairo.LinearGradient(0, 0, 960, 0)
    for stop, share in ((0, 0), (0.3, 1), (0.7, 1), (1, 0)):
        fade.add_color_stop_rgba(stop, *rgb(LINE), share)
    c.rectangle(0, 96, 960, 4)
    c.set_source(fade)
    c.fill()
    block(c, 464, 96, 32, 4, LAMP)
    lamp(c, 480, 100, 16, LAMP)


picture("House.bmp", 32, 32, 1, house, "surface of every panel, tiled")
picture("Backgrnd.bmp", 960, 540, 1, stage, "the stage while nothing plays")


def small_stage(c):
    c.scale(0.5, 0.5)
    stage(c)


picture("SongStage.bmp", 480, 270, 1, small_stage, "the stage while a song plays without a picture")

# title strips
for name, mark in (("Menu", "menu"), ("Fold", "fold"), ("Unfold", "unfold"), ("Minimise", "minimise"), ("Maximise", "maximise"),
                   ("Close", "close")):
    button(name, mark, 40, 32)
button("Restore", "window", 40, 32, ground=HOUSE)    # covers "Fold" while the window fills the screen

# main window
for name, mark in (("Play", "play"), ("Pause", "pause")):
    button(name, mark, 48, 40, rest=WHITE)
for name, mark in (("Stop", "stop"), ("Previous", "previous"), ("Next", "next"), ("Open", "open"),
                   ("Window", "window"), ("Disc", "disc"), ("Channels", "channel")):
    button(name, mark)
button("Full", "full", ground=HOUSE)    # covers "Window", which the engine also shows while the window is maximised
for name, mark in (("OpenFile", "open"), ("OpenFolder", "folder"), ("OpenAddress", "address"), ("OpenRecent", "recent")):
    button(name, mark, 48, 48, rest=WHITE)
for name, mark in (("Subtitles", "subtitles"), ("List", "list"), ("Levels", "levels")):
    button(name, mark, switch=True)
button("Sound", "sound", switch=True, on="mute")
button("VisualOff", "visual", order=("on", "off", "over", "rest"))  # lit as long as the stage isn't folded away
button("VisualOn", "visual", ground=HOUSE)                          # covers it while the open stage shows no visual
lying("Seek", 16, (HELD, REST), "seek line")
lying("Volume", 12, (HELD, REST), "volume")


def pennant(at, way):
    def paint(c):
        c.move_to(at, 0)
        c.line_to(at + 5 * way, 0)
        c.line_to(at, 5)
        c.close_path()
        c.set_source_rgb(*rgb(WHITE))
        c.fill()
    return paint


picture("RangeStart.bmp", 16, 5, 1, pennant(8, 1), "start of the repeated part, under the seek line")
picture("RangeEnd.bmp", 5, 5, 1, pennant(5, -1), "its end")
picture("Bookmark.bmp", 16, 5, 1, lambda c: block(c, 7, 0, 2, 5, WHITE), "a bookmark")


# playlist window and control box
for name, height, side in (("EdgeTop", 32, "top"), ("EdgeTools", 48, "bottom"), ("EdgePage", 200, "bottom")):
    picture(name + ".bmp", 32, height, 1, edged(32, height, "left", "right", side), "surface with the window's edge")


def list_frame(c):
    """The engine cuts the window's frame out of this picture and reads the list's four colours from it."""
    edged(178, 111, "left", "right")(c)
    for x, y, colour in ((30, 47, HOUSE), (30, 68, LAMP), (130, 47, WHITE), (130, 68, INK)):
        block(c, x - 1, y - 1, 3, 3, colour)    # larger than the pixel that is read, or it would be blurred at 125 %


picture("PlayList.Bmp", 178, 111, 1, list_frame, "frame and colours of the playlist")
for name, mark in (("ListAdd", "add"), ("ListFolder", "add-folder"), ("ListRemove", "remove"), ("ListSort", "sort"),
                   ("ListUp", "up"), ("ListDown", "down"), ("ListSave", "save")):
    button(name, mark, 36, 40)
for name, mark in (("Shuffle", "shuffle"), ("Repeat", "repeat")):
    button(name, mark, 36, 40, switch=True)
upright("PL_ScrollSlider_Ruler.Bmp", "PL_ScrollSlider_RulerSel.Bmp", "PL_ScrollSlider.Bmp", 12,
        ((5, GREY), (5, GREY)), LINE, "scroll bar")

# control box
for name, mark in (("PageSound", "levels"), ("PagePicture", "contrast"), ("PageSubtitles", "subtitles"), ("PageSpeed", "speed")):
    button(name, mark, 48, 32, switch=True)
for name, mark in (("Power", "power"), ("Surround", "headphones"), ("Bass", "bass"), ("Treble", "treble"), ("Even", "even"),
                   ("Voice", "voice"), ("Sharpen", "sharpen"), ("Soften", "soften"), ("Clean", "clean"), ("Grey", "contrast"),
                   ("Mirror", "mirror"), ("Bold", "bold"), ("Outline", "outline"), ("Shade", "shade"), ("Explorer", "explorer"),
                   ("Range", "range")):
    button(name, mark, switch=True)
for name, mark in (("Reset", "reset"), ("More", "more"), ("Bigger", "bigger"), ("Smaller", "smaller"), ("Earlier", "earlier"),
                   ("Later", "later"), ("OpenText", "folder"), ("Search", "search"), ("Slower", "slower"), ("Faster", "faster"),
                   ("FrameBack", "frame-back"), ("Frame", "frame"), ("From", "from"), ("To", "to"), ("Snapshot", "snapshot")):
    button(name, mark)


def place(c):
    """One of nine cells: where on the screen the subtitles stand."""
    for n, (ground, colour) in enumerate(((WELL, DIM), (WELL, LINE), (PLATE, WHITE), (WELL, LAMP))):
        plate(c, n * 40 + 2, 2, 36, 28, ground)
        block(c, n * 40 + 12, 15, 16, 2, colour)


picture("Place.bmp", 160, 32, 4, place, "switch")
for name, mark in (("Light", "light"), ("Contrast", "contrast"), ("Hue", "hue"), ("Colour", "colour"), ("Curve", "curve"),
                   ("Speed", "speed"), ("Amp", "sound")):
    picture("Mark" + name + ".bmp", 24, 24, 1, lambda c, mark=mark: symbol(c, mark, 0, 0, GREY), "symbol beside a slider")
lying("Level", 12, (REST, HELD), "lying slider of the control box")
upright("BandLine.bmp", "BandLit.bmp", "BandLamp.bmp", 16, ((6, LAMP), (7, WHITE)), LAMP, "upright slider of the control box")


# Controls that the engine draws into the film itself: it knows no soft edges there and one opacity for all.
def film_strip(lit):
    def paint(c):
        house(c)
        for n, mark in enumerate(("menu", "minimise", "full", "close", "window")):
            if lit:
                plate(c, n * 40 + 2, 2, 36, 28, PLATE)
            symbol(c, mark, n * 40 + 8, 4, WHITE if lit else GREY)
    return paint


def film_panel(c):
    """Twelve rows: the whole panel with nothing lit, then with each of its eleven elements lit."""
    house(c)
    for row in range(12):
        top = row * 64
        for n in range(5):
            for half, marks in enumerate((("play", "pause", "stop", "previous", "next"), ("more", "full", "subtitles", "list", "open"))):
                lit = row == (n + 1, n + 7)[half]
                if lit:
                    plate(c, n * 40 + 2, top + half * 32 + 2, 36, 28, PLATE)
                symbol(c, marks[n], n * 40 + 8, top + half * 32 + 4, WHITE if lit else GREY)
        block(c, 6 * 40 + 20, top + 8, 4, 48, LINE)
        block(c, 0, top, 1, 1, "#000000")           # the corner names the colour that is left out


def film_lamp(c):
    block(c, 0, 8, 16, 4, LAMP)
    lamp(c, 8, 12, 8, LAMP)


def film_volume(c):
    block(c, 0, 0, 4, 16, LAMP)
    lamp(c, 4, 8, 8, LAMP, 270)


picture("TopNMenu.bmp", 240, 32, 6, film_strip(False), "in the film: title strip")
picture("TopSMenu.bmp", 240, 32, 6, film_strip(True), "in the film: title strip under the mouse")
picture("CtrlMenu.bmp", 280, 768, 84, film_panel, "in the film: control panel, 7 x 12 cells")
picture("TrackBar.bmp", 8, 4, 1, lambda c: block(c, 0, 0, 8, 4, LINE), "in the film: seek line")
picture("TrBarTip.bmp", 16, 20, 1, film_lamp, "in the film: lamp")
picture("VolTip.bmp", 20, 16, 1, film_volume, "in the film: volume lamp")


def plugin_frame(c):
    house(c)
    for x, y, colour in ((137, 1, GREY), (137, 22, DIM), (141, 40, LAMP)):
        c.move_to(x + 8, y + 4)
        c.line_to(x + 14, y + 10)
        c.move_to(x + 14, y + 4)
        c.line_to(x + 8, y + 10)
        c.set_source_rgb(*rgb(colour))
        c.set_line_width(PEN)
        c.stroke()


picture("GEN.BMP", 158, 86, 1, plugin_frame, "frame of plug-in windows")

# In the order of VTLSkinColor (plugins/include/vantorel/plugins.h).
PLUGIN_COLOURS = HOUSE, TEXT, WELL, WHITE, LAMP, INK, LINE, QUIET


def plugin_colours(c):
    for i, colour in enumerate(PLUGIN_COLOURS):
        block(c, i * 8, 0, 8, 8, colour)


picture("GENEX.BMP", 64, 8, 1, plugin_colours, "colours for what plug-ins draw")

# The engine's own small buttons in the two side windows are hidden by the layouts; it still asks for their pictures.
BUILT_IN = {
    "PlayList.ini": ["PL_MenuButton", "PL_CloseButton", "PL_FileAddButton", "PL_FolderAddButton", "PL_ItemDelButton",
                     "PL_ItemClearButton", "PL_ItemSortButton", "PL_ItemUpButton", "PL_ItemDownButton", "PL_ItemCheckButton",
                     "PL_SaveListButton", "PL_NewAlbumButton", "PL_RenAlbumButton", "PL_CopyAlbumButton", "PL_DelAlbumButton"],
    "ControlBox.ini": ["CB_MenuButton", "CB_CloseButton"],
}
for names in BUILT_IN.values():
    for name in names:
        picture(name + ".Bmp", 4, 1, 4, lambda c: None, "empty")


# ---------------------------------------------------------------- layouts

# In English they stand in skin/English.ini, under the same names.
HINTS = dict(
    MainMenu="메뉴", MinCmd="최소화", ScreenZoomSize="최대화", ExitCmd="닫기", PlayStopCmd="정지", PlayPrevFileCmd="이전",
    PlayNextFileCmd="다음", PlayPlayPauseCmd="재생", PlayPausePlayCmd="일시 정지", OpenFileCmd="파일 열기", OpenFolderCmd="폴더 열기",
    OpenURLCmd="주소 열기", OpenRecentCmd="마지막으로 재생한 파일", CaptionVisibleCmd="자막", AudioMuteVolumeCmd="소리 끄기",
    ScreenVisOn="시각화 열기", ScreenVisOff="영상 숨기기",
    ControlBoxViewCmd="컨트롤 박스", PlaylistViewCmd="재생 목록", ScreenRestoreSize="창으로", ScreenMaxSize="전체 화면",
    DVDMenu="DVD 메뉴", DVDPrevChapterCmd="이전 장", DVDNextChapterCmd="다음 장", WDMMenu="채널 메뉴", WDMRegPrevChannelCmd="이전 채널",
    WDMRegNextChannelCmd="다음 채널", PlayListPopupMenu="메뉴", PlayListCloseButtonCmd="닫기", PlayListAddFileCmd="파일 추가",
    PlayListAddFolderCmd="폴더 추가", PlayListItemDelCmd="지우기", PlayListSortCmd="정렬", PlayListUpItemCmd="위로",
    PlayListDownItemCmd="아래로", PlayListSaveListCmd="목록 저장", PlayListRandomCmd="섞어 재생", PlayListRepeatCmd="반복 재생",
    ControlBoxCloseButtonCmd="닫기", AudioUseEqulizerCmd="이퀄라이저 사용", AudioEqulizerPresetMenu="이퀄라이저 선택",
    Audio0dBCmd="모두 0 dB로", AudioUse3DEffectCmd="입체 음향", AudioUseTrueBassCmd="저음 강화", AudioUseTrebleEhnCmd="고음 강화",
    AudioUseAutoGainCmd="음량 고르게", AudioVioceRemoveCmd="목소리 제거", AdvVideoSWCtrlUseCmd="색 조절 사용",
    VideoSharpenFilterCmd="선명하게", AdvVideoBlurCmd="부드럽게", AdvVideo3DDenoiseCmd="잡음 제거", VideoGreyScaleCmd="흑백으로",
    VideoMirrorCmd="좌우 바꿈", CaptureCurScrFileCmd="화면 저장", CaptionLargerCmd="글자 크게", CaptionSmallerCmd="글자 작게",
    CaptionBoldCmd="굵은 글자", CaptionOutlineCmd="글자 테두리", CaptionShadowCmd="글자 그림자", CaptionSyncPrevCmd="자막 당기기",
    CaptionSyncNextCmd="자막 밀기", PlayPrevCapCmd="이전 자막으로", PlayNextCapCmd="다음 자막으로", CaptionFileOpenCmd="자막 열기",
    CaptionOnlineSearchCmd="온라인 자막 검색", CaptionLanguageMenu="자막 언어", CaptionExplorerCmd="자막 탐색기",
    PlayNormalSpeedCmd="보통 속도", PlayBackward1Cmd="뒤로 건너뛰기", PlayForward1Cmd="앞으로 건너뛰기", PlayBackFrameCmd="한 프레임 뒤로",
    PlayFrameCmd="한 프레임 앞으로", PlayRepeatStartCmd="구간 시작", PlayRepeatEndCmd="구간 끝", PlayRepeatUseCmd="구간 반복",
)

GEOMETRY = {"FontSize", "Left", "Top", "Width", "Height", "HoriOffset", "VertOffset", "MinWidth", "LimitParentWidth", "MaximumParentWidth",
            "LimitParentHeight", "SkinWidth", "SkinHeight", "BarWidth", "BarDistance", "PeakHeight", "PlayListLeft", "PlayListTop",
            "PlayListRight", "PlayListBottom", "PLScrollTop", "PLScrollLeft", "PLScrollBottom"}


def value(colour):
    """Colours are written blue first."""
    return "$" + colour[5:7] + colour[3:5] + colour[1:3]


def bounds(left, top, width, height):
    """A negative place counts from the far edge; a width or height below 1 is what is left, less that much."""
    return dict(Left=left, Top=top, Width=width, Height=height)


def panel(name, **keys):
    return name, dict(Type="PANEL", Image="House.bmp") | keys


def edge(name, image, **keys):
    return panel(name, Image=image + ".bmp", Margin1=4, Margin2=4, **keys)


def press(name, parent, image, command, left, top=12, width=40, height=40, **keys):
    where = {"Parent": parent} if parent else {}
    hint = {"Hint": HINTS[command]} if command in HINTS else {}
    return name, dict(Type="BUTTON", **where, **bounds(left, top, width, height), Image=image + ".bmp", Command=command,
                      **hint, DownOffsetX=0, DownOffsetY=0) | dict(Transparent=1000) | keys


def switch(*arguments, **keys):
    return press(*arguments, Group=1, **keys)


def middle(name, command, offset, width=40, **keys):
    return press(name, "Bottom", name, command, 0, width=width, HoriCenter=1, HoriOffset=offset, **keys)


def label(name, parent, command, left, top, width, height, size=10, colour=TEXT, **keys):
    return name, dict(Type="LABEL", Parent=parent, **bounds(left, top, width, height), Command=command, FontName=FONT,
                      FontSize=size, FontColor=value(colour), VisibleOutline=0, Layout="CENTER", **keys)


def slider(name, parent, prefix, command, left, top, width, height, **keys):
    return name, dict(Type="SLIDER", Parent=parent, **bounds(left, top, width, height), Command=command, Slider1=prefix + "Line.bmp",
                      Slider2=prefix + "Lit.bmp", Thumb=prefix + "Lamp.bmp", Transparent=1000, **keys)


def trackbar(name, parent, command, left, top, width, prefix="Level", height=12, **keys):
    name, section = slider(name, parent, prefix, command, left, top, width, height, ShowSelRuler=1, **keys)
    return name, section | dict(Type="TRACKBAR")


def fold(name, hint, layout, top=0):
    return press(name, "Top", name, "SkinChangeCmd", -160, top, 40, 32, UseInactiveMode=1, Hint=hint, SkinIniName=layout)


def title_strip(title="LabelTitle", folds=False):
    quiet = dict(UseInactiveMode=1)
    return [
        panel("Top", Align="TOP", Height=32),
        press("Menu", "Top", "Menu", "MainMenu", 0, 0, 40, 32, **quiet),
        label("Title", "Top", title, 48, 0, -168 if folds else -128, 32, colour=QUIET),
        *[fold("Fold", "한 줄로 접기", "AudioShade.ini"),
          press("Restore", "Top", "Restore", "ScreenRestoreSize", -160, 0, 40, 32, Transparent=0, **quiet)][:2 * folds],
        press("Minimise", "Top", "Minimise", "MinCmd", -120, 0, 40, 32, **quiet),
        press("Maximise", "Top", "Maximise", "ScreenZoomSize", -80, 0, 40, 32, **quiet),
        press("Close", "Top", "Close", "ExitCmd", -40, 0, 40, 32, **quiet),
    ]


def control_strip(*extra, back="PlayPrevFileCmd", forth="PlayNextFileCmd", has_length=True):
    """Left the times, in the middle what drives the film, right what surrounds it. `extra` are (image, command,
    switch or not) that share one place. Below 848 pixels the right side closes ranks, below 720 the middle makes room for
    it, and below 576 it thins out. Below 400 the middle does too: at 200 % a window may be that narrow, since no skin can demand more than 600 pixels."""
    wide, narrow = dict(LimitParentWidth=848), dict(LimitParentWidth=576, MaximumParentWidth=847)
    roomy = dict(LimitParentWidth=400)
    extra_places = ("", -300, wide), ("Narrow", -256, narrow | dict(LimitParentWidth=640))
    return [
        panel("Bottom", Align="BOTTOM", Height=56),
        slider("Seek", "Bottom", "Seek", "SliderTrack", 0, 0, 0, 16, MarkBottom=1, Mark1Image="RangeStart.bmp",
               Mark2Image="RangeEnd.bmp", BookMarkImage="Bookmark.bmp"),
        label("Played", "Bottom", "LabelPlayTime", 16, 12, 64, 40),
        *[label("Total", "Bottom", "LabelTotalTime", 84, 12, 64, 40, colour=QUIET, LimitParentWidth=576)][:has_length],
        middle("Stop", "PlayStopCmd", -84, **roomy),
        middle("Previous", back, -44),
        middle("Play", "PlayPlayPauseCmd", 0, 48),
        middle("Pause", "PlayPausePlayCmd", 0, 48),
        middle("Next", forth, 44),
        middle("Open", "OpenFileCmd", 84, LimitParentWidth=720),
        *[(switch if toggles else press)(image + size, "Bottom", image, command, left, **limits)
          for size, left, limits in extra_places for image, command, toggles in extra],
        switch("Sound", "Bottom", "Sound", "AudioMuteVolumeCmd", -260, **wide),
        switch("SoundNarrow", "Bottom", "Sound", "AudioMuteVolumeCmd", -216, **narrow),
        slider("Volume", "Bottom", "Volume", "SliderVolume", -216, 12, 80, 40, **wide),
        slider("VolumeNarrow", "Bottom", "Volume", "SliderVolume", -176, 12, 80, 40, **narrow),
        switch("Levels", "Bottom", "Levels", "ControlBoxViewCmd", -128, **wide),
        switch("List", "Bottom", "List", "PlaylistViewCmd", -88),
        press("Window", "Bottom", "Window", "ScreenRestoreSize", -48),
        press("Full", "Bottom", "Full", "ScreenMaxSize", -48, Transparent=0),
    ]


def stage_doors():
    """Four ways in, standing in the light."""
    doors = (("OpenFile", "OpenFileCmd"), ("OpenFolder", "OpenFolderCmd"), ("OpenAddress", "OpenURLCmd"), ("OpenRecent", "OpenRecentCmd"))
    return [press(name, None, name, command, 0, 0, 48, 48, HoriCenter=1, HoriOffset=56 * n - 84, VertCenter=1, VertOffset=120,
                  LimitParentHeight=320) for n, (name, command) in enumerate(doors)]


def shade():
    """A song's window that is folded to one strip. Below 576 pixels it thins out, and below 400 again."""
    quiet, roomy = dict(UseInactiveMode=1), dict(LimitParentWidth=400)
    wide, narrow = dict(LimitParentWidth=576), dict(LimitParentWidth=400, MaximumParentWidth=575)
    return [
        panel("Top", Align="TOP", Height=40),
        press("Menu", "Top", "Menu", "MainMenu", 0, 4, 40, 32, **quiet),
        press("Previous", "Top", "Previous", "PlayPrevFileCmd", 40, 0, **roomy),
        press("Play", "Top", "Play", "PlayPlayPauseCmd", 80, 0, 48),
        press("Pause", "Top", "Pause", "PlayPausePlayCmd", 80, 0, 48),
        press("Next", "Top", "Next", "PlayNextFileCmd", 128, 0, **roomy),
        press("Open", "Top", "Open", "OpenFileCmd", 168, 0, **wide),
        label("Song", "Top", "LabelTitleWithMsg", 216, 0, -240, 40, Scroll=1, **wide),
        label("SongNarrow", "Top", "LabelTitleWithMsg", 176, 0, -172, 40, Scroll=1, **narrow),
        label("Played", "Top", "LabelPlayTime", -228, 0, 64, 40, colour=QUIET, **wide),
        fold("Unfold", "펼치기", "Skin.ini", 4),
        press("Minimise", "Top", "Minimise", "MinCmd", -120, 4, 40, 32, **quiet),
        press("Window", "Top", "Window", "ScreenRestoreSize", -80, 0),
        press("Full", "Top", "Full", "ScreenMaxSize", -80, 0, Transparent=0),
        press("Close", "Top", "Close", "ExitCmd", -40, 4, 40, 32, **quiet),
    ]


def song():
    def fact(name, command, left, width, **keys):
        return label(name, "Track", command, left, 40, width, 20, 9, QUIET, **keys)

    return [
        panel("Track", Align="BOTTOM", Height=72),
        label("Song", "Track", "LabelTitleWithMsg", 16, 12, -176, 28, 12, FontBold=1, Scroll=1),
        fact("Kind", "LabelAudioType", 16, 32),
        fact("Rate", "LabelAudioBitRate", 48, 32, Alignment="RIGHT"), fact("RateUnit", "", 84, 32, Caption="kbps"),
        fact("Pitch", "LabelAudioSmpRate", 120, 32, Alignment="RIGHT"), fact("PitchUnit", "", 156, 32, Caption="kHz"),
        ("Bars", dict(Type="AUDIOVISUAL", Parent="Track", **bounds(-160, 12, 144, 48), LimitParentWidth=352,
                      BarWidth=2, BarDistance=6, VisType=0, BarStartColor=value(TEXT),
                      BarEndColor=value(SHADE), OscColor=value(TEXT), PeakColor=value(TEXT), PeakHeight=2)),
    ]


def playlist():
    tools = (("Add", "ListAdd", "PlayListAddFileCmd"), ("Folder", "ListFolder", "PlayListAddFolderCmd"),
             ("Remove", "ListRemove", "PlayListItemDelCmd"), ("Sort", "ListSort", "PlayListSortCmd"),
             ("Up", "ListUp", "PlayListUpItemCmd"), ("Down", "ListDown", "PlayListDownItemCmd"), ("Save", "ListSave", "PlayListSaveListCmd"))
    return [
        ("INFO", dict(Type="INFO", MinWidth=360, PlayListLeft=8, PlayListTop=32, PlayListRight=24, PlayListBottom=56,
                      PLScrollTop=72, PLScrollLeft=16, PLScrollBottom=56, FontName=FONT, FontSize=10)),
        edge("Top", "EdgeTop", Align="TOP", Height=32),
        press("Menu", "Top", "Menu", "PlayListPopupMenu", 0, 0, 40, 32),
        label("Title", "Top", "LabelTitle", 48, 0, -48, 32, colour=QUIET),
        press("Close", "Top", "Close", "PlayListCloseButtonCmd", -40, 0, 40, 32),
        ("Albums", dict(Type="TABCONTROL", Parent="PlayListPanel", Align="CLIENT", MultiLine=0)),
        edge("Bottom", "EdgeTools", Align="BOTTOM", Height=48),
        *[press(name, "Bottom", image, command, 8 + 36 * n, 4, 36) for n, (name, image, command) in enumerate(tools)],
        switch("Shuffle", "Bottom", "Shuffle", "PlayListRandomCmd", -80, 4, 36),
        switch("Repeat", "Bottom", "Repeat", "PlayListRepeatCmd", -44, 4, 36),
        *[(name, dict(Visible=0)) for name in ["AlbumPanel"] + BUILT_IN["PlayList.ini"]],
    ]


def control_box():
    """Four pages; the sound page is open first."""
    pages = ("Sound", "Picture", "Subtitles", "Speed")
    bands = ("80", "170", "310", "600", "1K", "3K", "6K", "12K", "14K", "16K")
    colours = (("Light", "TrackBarSWBri"), ("Contrast", "TrackBarSWLum"), ("Hue", "TrackBarSWHUE"),
               ("Colour", "TrackBarSWSAT"), ("Curve", "TrackBarSWGamma"))

    def mark(page, name, left, top):
        return "Mark" + name, dict(Type="STATIC", Parent=page, **bounds(left, top, 24, 24), Image="Mark%s.bmp" % name, Transparent=1000)

    def row(page, left, top, *items):
        """Buttons side by side; "+" makes a switch."""
        for n, (image, command) in enumerate(items):
            yield (switch if image[0] == "+" else press)(page + command, page, image.strip("+"), command, left + 40 * n, top)

    return [
        ("INFO", dict(Type="INFO", SkinWidth=440, SkinHeight=232, Background="House.bmp")),
        edge("Top", "EdgeTop", Align="TOP", Height=32),
        *[edge(name, "EdgePage", **bounds(0, 32, 440, 200), GroupID=1) for name in pages],
        *[switch("Tab" + name, "Top", "Page" + name, "PanelChangeCmd", 8 + 48 * n, 0, 48, 32, GroupPanel=name, GroupDefaut=int(n == 0))
          for n, name in enumerate(pages)],
        press("Close", "Top", "Close", "ControlBoxCloseButtonCmd", -40, 0, 40, 32),

        *row("Sound", 12, 8, ("+Power", "AudioUseEqulizerCmd"), ("More", "AudioEqulizerPresetMenu")),
        label("Preset", "Sound", "LabelEqPresetList", 96, 8, 88, 40, Scroll=1),
        *row("Sound", 188, 8, ("Reset", "Audio0dBCmd"), ("+Surround", "AudioUse3DEffectCmd"), ("+Bass", "AudioUseTrueBassCmd"),
             ("+Treble", "AudioUseTrebleEhnCmd"), ("+Even", "AudioUseAutoGainCmd"), ("+Voice", "AudioVioceRemoveCmd")),
        trackbar("Amp", "Sound", "TrackBarPreAmp", 24, 60, 16, "Band", 104, Vert=1),
        mark("Sound", "Amp", 20, 168),
        *[trackbar("Band%d" % n, "Sound", "TrackBarEQ%d" % (n + 1), 72 + 36 * n, 60, 16, "Band", 104, Vert=1) for n in range(10)],
        *[label("Name%d" % n, "Sound", "", 62 + 36 * n, 170, 36, 20, 8, QUIET, Alignment="CENTER", Caption=text)
          for n, text in enumerate(bands)],

        *[mark("Picture", name, 20, 10 + 28 * n) for n, (name, _) in enumerate(colours)],
        *[trackbar("Set" + name, "Picture", command, 60, 20 + 28 * n, -24) for n, (name, command) in enumerate(colours)],
        *row("Picture", 12, 152, ("+Power", "AdvVideoSWCtrlUseCmd"), ("+Sharpen", "VideoSharpenFilterCmd"),
             ("+Soften", "AdvVideoBlurCmd"), ("+Clean", "AdvVideo3DDenoiseCmd"), ("+Grey", "VideoGreyScaleCmd"), ("+Mirror", "VideoMirrorCmd")),
        *row("Picture", 388, 152, ("Snapshot", "CaptureCurScrFileCmd")),

        *[switch("Place%d" % n, "Subtitles", "Place", "CaptionPosition%d" % (n + 1), 20 + 40 * (n % 3), 12 + 32 * (n // 3), 40, 32)
          for n in range(9)],
        *row("Subtitles", 188, 8, ("+Subtitles", "CaptionVisibleCmd"), ("Bigger", "CaptionLargerCmd"), ("Smaller", "CaptionSmallerCmd"),
             ("+Bold", "CaptionBoldCmd"), ("+Outline", "CaptionOutlineCmd"), ("+Shade", "CaptionShadowCmd")),
        *row("Subtitles", 188, 64, ("Earlier", "CaptionSyncPrevCmd"), ("Later", "CaptionSyncNextCmd")),
        *row("Subtitles", 308, 64, ("Previous", "PlayPrevCapCmd"), ("Next", "PlayNextCapCmd")),
        *row("Subtitles", 12, 152, ("OpenText", "CaptionFileOpenCmd"), ("Search", "CaptionOnlineSearchCmd"), ("More", "CaptionLanguageMenu")),
        *row("Subtitles", 388, 152, ("+Explorer", "CaptionExplorerCmd")),

        mark("Speed", "Speed", 20, 16),
        trackbar("Tempo", "Speed", "TrackBarTempo", 60, 26, -72),
        *row("Speed", 388, 8, ("Reset", "PlayNormalSpeedCmd")),
        *row("Speed", 12, 72, ("Slower", "PlayBackward1Cmd"), ("FrameBack", "PlayBackFrameCmd"), ("Frame", "PlayFrameCmd"),
             ("Faster", "PlayForward1Cmd")),
        *row("Speed", 12, 128, ("From", "PlayRepeatStartCmd"), ("To", "PlayRepeatEndCmd"), ("+Range", "PlayRepeatUseCmd")),
        label("RangeStart", "Speed", "LabelRepeatStart", 148, 128, 64, 40),
        label("RangeEnd", "Speed", "LabelRepeatEnd", 216, 128, 64, 40, colour=QUIET),
        *[(name, dict(Visible=0)) for name in BUILT_IN["ControlBox.ini"]],
    ]


def info(**keys):
    return "INFO", dict(Type="INFO", MinWidth=440, BackColor=0, BackStretch=0, UseInactiveMode=1, **keys)


SUBTITLES = "Subtitles", "CaptionVisibleCmd", True
LAYOUTS = {
    "Skin.ini": [info(BackBitmap="Backgrnd.bmp"), *title_strip(), *control_strip(SUBTITLES, has_length=False), *stage_doors()],
    "VideoSkin.ini": [info(), *title_strip(), *control_strip(SUBTITLES)],
    "AudioSkin.ini": [info(BackBitmap="SongStage.bmp"), *title_strip("LabelAlbumList", folds=True),
                      *control_strip(("VisualOff", "ScreenVisOff", False), ("VisualOn", "ScreenVisOn", False)), *song()],
    "AudioShade.ini": [info(SkinHeight=0), *shade()],
    "DVDSkin.ini": [info(), *title_strip(), *control_strip(("Disc", "DVDMenu", False), back="DVDPrevChapterCmd", forth="DVDNextChapterCmd")],
    "WDMSkin.ini": [info(), *title_strip(), *control_strip(("Channels", "WDMMenu", False), back="WDMRegPrevChannelCmd",
                                                           forth="WDMRegNextChannelCmd", has_length=False)],
    "PlayList.ini": playlist(),
    "ControlBox.ini": control_box(),
}

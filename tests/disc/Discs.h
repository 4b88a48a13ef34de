// DVDs made by dvdauthor.
#pragma once

#include "tests/Media.h"

// A still menu with two buttons, one above the other, and a third below that marks the first, the same for the titles,
// and two titles with two sounds. Pictures are plain: the menu's has the brightness 30, those of title 1 have 50 and 4
// more each second, and those of title 2 150 and 4 more. The end of a title leads back to the menu. Chapters begin
// every 4 seconds; title 1 is 12 seconds long, title 2 8. It is sold in region 2, and plays title 2 elsewhere. A moving
// menu begins anew after 4 seconds.
inline QString SmallDvd(bool isMenuMoving = false)
{
    const QString name = isMenuMoving ? "moving" : "dvd", made = Folder() + "/" + name;
    if (QFile::exists(made + "/VIDEO_TS/VIDEO_TS.IFO"))
        return made;
    const QString target = " -aspect 4:3 -c:v mpeg2video -qscale:v 2 -g 12 -c:a ac3 -b:a 192k -f dvd ";
    const auto film = [&](const QString& name, int seconds, int brightness) {
        return Media(name,
            QStringLiteral("-f lavfi -i 'color=black:s=720x576:r=25:d=%1,geq=lum=%2+4*floor(T):cb=128:cr=128' "
                           "-f lavfi -i sine=400:r=48000:d=%1 -f lavfi -i sine=900:r=48000:d=%1 "
                           "-map 0 -map 1 -map 2 -ac 2")
                    .arg(seconds)
                    .arg(brightness)
                + target);
    };
    const QString one = film("one.mpg", 12, 50), two = film("two.mpg", 8, 150);
    const QString menu = Media(name + "-menu.mpg",
        QStringLiteral("-f lavfi -i color=black:s=720x576:r=25:d=%1,geq=lum=30:cb=128:cr=128 "
                       "-f lavfi -i anullsrc=r=48000 -t %2 -ac 2")
                .arg(isMenuMoving ? "4" : "0.04", isMenuMoving ? "4" : "0.2")
            + target);
    const auto boxes = [](const QString& name, const QString& places) {
        const QString file = Folder() + "/" + name;
        Shell("convert -size 720x576 xc:none +antialias -fill red -draw '" + places + "' 'PNG32:" + file + "'");
        return file;
    };
    const QString buttons = boxes("buttons.png", "rectangle 100,200 299,259 rectangle 100,350 299,409");
    const QString subpictures = "<subpictures><stream><spu start=\"0\" end=\"0\" image=\"" + buttons + "\" highlight=\""
        + buttons
        + "\" force=\"yes\"><button name=\"one\" x0=\"100\" y0=\"200\" x1=\"300\" y1=\"260\" down=\"two\"/>"
          "<button name=\"two\" x0=\"100\" y0=\"350\" x1=\"300\" y1=\"410\" up=\"one\"/>"
          "<button name=\"three\" x0=\"100\" y0=\"450\" x1=\"300\" y1=\"510\"/></spu></stream></subpictures>";
    const QString line = boxes("line.png", "rectangle 200,500 499,539");
    const QString lines =
        "<subpictures><stream><spu start=\"1\" end=\"10\" image=\"" + line + "\"/></stream></subpictures>";
    const auto menuFor = [isMenuMoving](const QString& entries) {
        return "<menus><pgc entry=\"" + entries + "\"><vob file=\"" + Folder() + "/buttons.mpg\""
            + (isMenuMoving ? "" : " pause=\"inf\"")
            + "/><button name=\"one\">jump title 1;</button><button name=\"two\">jump title 2;</button>"
              "<button name=\"three\">button = 1024;</button>"
            + (isMenuMoving ? "<post>jump menu 1;</post>" : "") + "</pgc></menus>";
    };
    const QString disc = "<dvdauthor><vmgm><fpc>if (region ne 2) jump title 2; jump vmgm menu 1;</fpc>"
        + menuFor("title") + "</vmgm><titleset>" + menuFor("root,subtitle,audio,angle,ptt")
        + "<titles>"
          "<audio lang=\"en\"/><audio lang=\"ko\"/><subpicture lang=\"en\"/>"
          "<pgc><vob file=\""
        + Folder()
        + "/lines.mpg\" chapters=\"0,4,8\"/><post>call vmgm menu 1;</post></pgc>"
          "<pgc><pre>button = 1024;</pre><vob file=\""
        + two
        + "\" chapters=\"0,4\"/><post>call vmgm menu 1;</post></pgc>"
          "</titles></titleset></dvdauthor>";
    const QString setUp = "export VIDEO_FORMAT=PAL; cd '" + Folder() + "'; cat >disc.xml; ";
    Shell(setUp + "spumux -m dvd disc.xml <'" + menu + "' >buttons.mpg", subpictures.toUtf8());
    Shell(setUp + "spumux -m dvd disc.xml <'" + one + "' >lines.mpg", lines.toUtf8());
    Shell(setUp + "dvdauthor -o " + name + " -x disc.xml; for table in " + name
            + "/VIDEO_TS/VIDEO_TS.*; do "
              "printf '\\375' | dd of=$table bs=1 seek=35 conv=notrunc status=none; done",
        disc.toUtf8());
    return made;
}

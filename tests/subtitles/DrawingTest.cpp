/*
 * Checks how captions are broken into lines, drawn and placed, mostly by measuring the result
 * instead of comparing it with stored pictures. The layout tests look at the text, position and
 * width of lines. The drawing tests paint the pieces of a caption onto one transparent picture
 * with Drawn, and Where finds the box that a pure colour takes up in it. The last two tests work
 * out by numbers where ready-made pictures of a disc belong on the screen.
 */
#include "subtitles/draw/CaptionComposer.h"

#include "subtitles/SubtitleTrack.h"
#include "subtitles/draw/CaptionPlacing.h"

#include <QPainter>
#include <gtest/gtest.h>

namespace {

constexpr QSize screen(1920, 1080);

// Without outline and shadow, what is painted belongs to the letters themselves, so colours and
// boxes can be compared.
TCaptionLook Plain()
{
    TCaptionLook look;
    look.Outline = look.Shadow = false;
    return look;
}

// Goes through the loader, so that tags turn into styles the way they do for a file. The text
// becomes the first line of the first class.
TStyledText Sami(const QString& text)
{
    std::recursive_mutex lock;
    TSubtitleTrack document(lock);
    document.LoadFromText("<SAMI>\n<SYNC Start=0><P Class=KRCC>" + text, "a.smi");
    const TCaptionLine& line = document.Classes.at(0).Lines.at(0);
    return { line.Text, line.Styles };
}

QImage Drawn(const TStyledText& text, const TCaptionLook& look)
{
    const TComposedCaption caption = MakeCaptionBitmap(text, look, screen);
    QImage picture(caption.Box, QImage::Format_ARGB32_Premultiplied);
    // The pieces are painted over each other, so the picture has to start fully transparent; a
    // fresh QImage holds random memory.
    picture.fill(0u);
    QPainter painter(&picture);
    for (const TCaptionPiece& piece : caption.Pieces)
        painter.drawImage(piece.At, piece.Image);
    // The painter has to let go of the picture before that is returned.
    painter.end();
    return picture;
}

// The box around the pixels of exactly this colour. Smoothed edges are mixed colours and don't
// count, so it may be a little smaller than the letter. Without such a pixel it stays null, as
// uniting with an empty QRect changes nothing.
QRect Where(const QImage& picture, QRgb color)
{
    QRect found;
    for (int y = 0; y < picture.height(); y++) {
        const auto* row = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        for (int x = 0; x < picture.width(); x++)
            found |= row[x] == color ? QRect(x, y, 1, 1) : QRect();
    }
    return found;
}

constexpr QRgb white = 0xFFFFFFFF, red = 0xFFFF0000, black = 0xFF000000;

} // namespace

TEST(Drawing, LongLinesBreakBetweenWordsAndNeverInsideACluster)
{
    const QString words = QString("aaaa bbbb cccc ").repeated(4).trimmed();
    const TCaptionLayout broken = LayoutCaptionLines({ words }, {}, screen);
    ASSERT_GT(broken.Lines.size(), 1u);
    QStringList lines;
    for (const TLaidOutLine& line : broken.Lines) {
        lines << line.Text;
        EXPECT_GT(line.At.x(), 0);
        EXPECT_LT(line.At.x() + line.Width, screen.width());
    }
    // Each break takes the place of one blank, so joining the lines by blanks has to give the text
    // back.
    EXPECT_EQ(lines.join(u' '), words);

    // They are no more than words need that fill them, and as long as each other.
    const auto even = LayoutCaptionLines({ QString("aaaa bbbb ").repeated(9) }, {}, screen).Lines;
    ASSERT_EQ(even.size(), 3u);
    // The first and the last line may differ by 1920 / 6 = 320 pixels.
    EXPECT_NEAR(even.front().Width, even.back().Width, screen.width() / 6);

    for (const auto layOut : { LayoutCaptionLines, LayoutCaptionColumns }) {
        // A letter with two accents is three characters but one cluster. A break inside would let
        // a line begin with an accent instead of "e". The last argument is written out because a
        // function pointer knows no default arguments.
        const TCaptionLayout accents = layOut({ QString("e\u0301\u0323").repeated(100) }, {}, screen, 0);
        ASSERT_GT(accents.Lines.size(), 1u);
        for (const TLaidOutLine& line : accents.Lines)
            EXPECT_TRUE(line.Text.startsWith(u'e'));
    }
    EXPECT_EQ(LayoutCaptionLines({ "ab" }, {}, { 4, 4 }).Lines.size(), 2u); // what has no room still gets a line
}

TEST(Drawing, NoChineseLineBeginsWithAComma)
{
    const QString texts[] = { "他說：「我真的不知道（也許永遠不會知道）為什麼會變成這樣……」，然後就走了！",
        "《臥虎藏龍》、《英雄》、《十面埋伏》、《滿城盡帶黃金甲》、《無間道》、《功夫》都是好片。" };
    for (const QString& text : texts) {
        // Forty values of LineNum shift the places where a line is full, so that the breaks meet
        // many different characters.
        for (int width = 20; width < 60; width++) {
            TCaptionLook look;
            look.LineNum = width;
            const auto lines = LayoutCaptionLines({ text }, look, screen).Lines;
            QString whole;
            for (const TLaidOutLine& line : lines) {
                whole += line.Text;
                // Marks that close something may not come first in a line, and those that open
                // something, tested next, may not come last.
                EXPECT_FALSE(QStringView(u"，。、！」》）…").contains(line.Text.front())) << line.Text.toStdString();
                EXPECT_FALSE(QStringView(u"「《（").contains(line.Text.back())) << line.Text.toStdString();
            }
            // There are no blanks between Chinese words, so the lines are joined by nothing, and a
            // lost or doubled character shows.
            EXPECT_EQ(whole, text);
        }
    }
}

TEST(Drawing, NumbersStayWhole)
{
    const QString text = "Bis zum Meer sind es 3,5 km, und 1,250,000 Menschen wohnen dort.";
    for (int width = 20; width < 60; width++) {
        TCaptionLook look;
        look.LineNum = width;
        QStringList lines;
        for (const TLaidOutLine& line : LayoutCaptionLines({ text }, look, screen).Lines)
            lines << line.Text;
        // A break within "3,5" or "1,250,000" would bring a blank into the number and make the
        // texts differ.
        EXPECT_EQ(lines.join(u' '), text) << width;
    }
}

TEST(Drawing, JoinedWordsStayWholeThroughColoursAndSpacing)
{
    // Letters of these scripts change their shape when they are joined. The word is cut in two by
    // a colour, which must neither break the join nor let the spacing of 20 open a gap in it.
    for (const auto& [first, rest] : { std::pair<QString, QString>("مست", "شفيات"), { "नम", "स्ते" } }) {
        TCaptionLook look = Plain();
        const QImage whole = Drawn({ first + rest }, look);
        look.ChWidth = 20;
        const QImage colored = Drawn(Sami("<font color=red>" + first + "</font>" + rest), look);
        // The colours differ on purpose, so just the coverage is compared.
        EXPECT_TRUE(colored.convertToFormat(QImage::Format_Alpha8) == whole.convertToFormat(QImage::Format_Alpha8));
        // The first part is red: it stands on the right in Arabic and on the left in Hindi.
        EXPECT_EQ(Where(colored, red).center().x() > Where(colored, white).center().x(), first.isRightToLeft());
    }
}

TEST(Drawing, ADialogueIsOneBlockAtTheSideWhereItsWritingBegins)
{
    const auto latin = LayoutCaptionLines({ "- A long first line\rgoes on\r- No" }, {}, screen).Lines;
    ASSERT_EQ(latin.size(), 3u);
    // Both speakers' dashes stand at one left edge, the line that goes on is set in by more than
    // 20 pixels, and the longest line decides where the block is centred.
    EXPECT_EQ(latin[0].At.x(), latin[2].At.x());
    EXPECT_GT(latin[1].At.x(), latin[0].At.x() + 20);
    EXPECT_NEAR(latin[0].At.x() + latin[0].Width / 2, screen.width() / 2, 6);

    const auto arabic = LayoutCaptionLines({ "- مرحبا بكم جميعا\r- لا" }, {}, screen).Lines;
    ASSERT_EQ(arabic.size(), 2u);
    // Written from the right, the lines have their right edges in common instead.
    EXPECT_EQ(arabic[0].At.x() + arabic[0].Width, arabic[1].At.x() + arabic[1].Width);
}

TEST(Drawing, RubyStandsAboveItsBaseAndTakesNoWidth)
{
    const TStyledText text = Sami("abc <ruby>漢字<rt><font color=red>かんじ</font></rt></ruby>");
    EXPECT_EQ(LayoutCaptionLines(text, {}, screen).Lines.at(0).Width,
        LayoutCaptionLines({ "abc 漢字" }, {}, screen).Lines.at(0).Width);
    const QImage picture = Drawn(text, Plain());
    // The base is white and the reading red, so the two boxes can be told apart. The white one
    // takes in "abc" too, which makes its centre a rough left limit for the reading.
    const QRect base = Where(picture, white), reading = Where(picture, red);
    EXPECT_LT(reading.bottom(), base.top());
    EXPECT_GT(reading.left(), base.center().x() - 20);
    EXPECT_LE(reading.right(), base.right() + 4);
}

TEST(Drawing, TheOutlineSurroundsTheBodyInBothModes)
{
    for (const bool useRasterizer : { true, false }) {
        TCaptionLook look;
        look.UseRasterizer = useRasterizer;
        look.BoldOutline = true;
        look.Shadow = false;
        const QImage picture = Drawn({ "HI" }, look);
        const QRect body = Where(picture, white);
        ASSERT_FALSE(body.isEmpty());
        // With `true` the body has to lie strictly inside, so the outline sticks out on all four
        // sides.
        EXPECT_TRUE(Where(picture, black).contains(body, true));

        look.PrimColor = 0;
        // The point lies 3 pixels to the right and 10 down from the corner of the body, in the
        // left stem of the "H".
        EXPECT_EQ(Drawn({ "HI" }, look).pixel(body.topLeft() + QPoint(3, 10)), 0u) << "black text is hollow";
    }
}

TEST(Drawing, TheSecondFaceShowsWhatTheFirstLacks)
{
    TCaptionLook serif = Plain(); // an outline is as wide as the widest letter asks for
    serif.FontName = "Noto Sans";
    serif.LineNum = 0;
    // Copied before the second face is set, so the two looks differ in nothing else.
    TCaptionLook sans = serif;
    serif.SubFontName = "Noto Serif CJK KR";
    sans.SubFontName = "Noto Sans CJK KR";
    // "A" is in the first face, so the second may not matter. The Korean letter isn't and comes
    // from the second, where serif and sans look different.
    EXPECT_TRUE(Drawn({ "A" }, serif) == Drawn({ "A" }, sans));
    EXPECT_FALSE(Drawn({ "한" }, serif) == Drawn({ "한" }, sans));
}

TEST(Drawing, LettersThatNoFontHasLeaveTheOthersStanding)
{
    EXPECT_FALSE(Where(Drawn({ "Hello \u0780\u07A6" }, Plain()), white).isNull());
}

TEST(Drawing, TheLargestLettersHaveRoomForTheirOutline)
{
    TCaptionLook largest;
    largest.LineNum = 10;
    largest.ScaleX = largest.ScaleY = 300;
    largest.OutlineDepth = 100;
    // Large letters and a thick outline on a screen of 3840 x 2160 must still give pieces to draw,
    // not an empty result.
    EXPECT_FALSE(MakeCaptionBitmap({ "Hello there" }, largest, screen * 2).Pieces.empty());
}

TEST(Drawing, EveryChoiceOfLookChangesThePicture)
{
    // A coloured word, a dialogue and a long line give the choices about styles, alignment and
    // breaking something to act on.
    const TStyledText text =
        Sami("- one <font color=red>two</font><br>- three four five six seven eight nine ten eleven");
    const std::vector<void (*)(TCaptionLook&)> changes {
        [](auto& look) { look.FontName = "Noto Serif"; },
        [](auto& look) { look.LineNum = 47; },
        [](auto& look) { look.Bold = false; },
        [](auto& look) { look.Italic = true; },
        [](auto& look) { look.Underline = true; },
        [](auto& look) { look.ScaleX = 80; },
        [](auto& look) { look.ScaleY = 80; },
        [](auto& look) { look.ChWidth = 3; },
        [](auto& look) { look.ChHeight = 9; },
        [](auto& look) { look.UseStyles = false; },
        [](auto& look) { look.PrimTrans = 60; },
        [](auto& look) { look.OutlineTrans = 60; },
        [](auto& look) { look.ShadowColor = 0xFF; },
        [](auto& look) { look.OutlineDepth = 4; },
        [](auto& look) { look.ShadowDepth = 2; },
        [](auto& look) { look.Bkgnd = true; },
        [](auto& look) { look.Rotate = 1; },
        [](auto& look) { look.Rotate = 2; },
        [](auto& look) { look.Vertical = true; },
        [](auto& look) { look.TagIgnore = true; },
        [](auto& look) { look.BreakWord = false; },
        [](auto& look) { look.AutoParaAlign = false; },
        [](auto& look) { look.LRPixel = 50; },
        [](auto& look) { look.UseRasterizer = false; },
        [](auto& look) { look.UseRasterizer = false, look.Oversampling = 1; },
        [](auto& look) { look.UseRasterizer = false, look.Oversampling = 3; },
        [](auto& look) { look.UseRasterizer = false, look.AdvOutline = true; },
    };
    // The default look comes first, and each change starts from it again. A picture has to differ
    // from all before it, so a choice without effect is found as well as two with the same effect.
    // seen.size() is then the number of the change, counted from 1.
    std::vector<QImage> seen { Drawn(text, {}) };
    for (const auto change : changes) {
        TCaptionLook look;
        change(look);
        const QImage picture = Drawn(text, look);
        EXPECT_TRUE(std::ranges::find(seen, picture) == seen.end()) << "change " << seen.size();
        seen.push_back(picture);
    }
}

// A disc's frame is 720 x 480 and shown as 16:9 or 4:3; films that were made from it often have lost its black bars.
TEST(Drawing, ADiscsPicturesKeepTheirShapeOnACroppedFilm)
{
    // The size of the whole area comes first, then where the film lies in it: 1280 x 536 in 1280 x
    // 720 leaves 92 rows above and below.
    const TCaptionArea inWindow { { 1280, 536 }, { 0, 0, 1280, 536 } },
        onScreen { { 1280, 720 }, { 0, 92, 1280, 536 } }, narrow { { 960, 720 }, { 0, 60, 960, 600 } };
    // On the whole screen the disc's frame is 1280 x 720: x = 180 * 1280 / 720 = 320 and y = 400 *
    // 720 / 480 = 600. In the window that would be 600 - 92 = 508, and 508 + 75 is below the edge
    // at 536, so it moves up to 451. A picture of the video is scaled with the film itself: 400 *
    // 536 / 480 = 447. The narrow area takes the frame as 4:3, so x = 180 * 960 / 720 = 240.
    const struct {
        TCaptionArea Area;
        bool IsOfVideo;
        QRect Place;
    } cases[] = {
        { onScreen, false, { 320, 600, 640, 75 } }, // where the disc had it, on its bar
        { inWindow, false, { 320, 451, 640, 75 } }, // as low as it can be seen
        { inWindow, true, { 320, 447, 640, 56 } },
        { narrow, false, { 240, 600, 480, 75 } },
    };
    for (const auto& [area, isOfVideo, place] : cases) {
        const TSubPicture picture { QImage(360, 50, QImage::Format_ARGB32_Premultiplied), { 180, 400, 360, 50 },
            { 720, 480 }, isOfVideo };
        const TCaptionPicture placed = PlaceSubPictures({ picture }, {}, area);
        ASSERT_EQ(placed.size(), 1u);
        EXPECT_EQ(placed[0].Rect(), place);
    }
}

TEST(Drawing, PicturesOfOneLineKeepTheirPlacesOnAFilmWithoutItsSides)
{
    const TCaptionArea area { { 1280, 720 }, { 160, 0, 960, 720 } };
    const auto made = [](const QRect& bounds) {
        return TSubPicture { QImage(bounds.size(), QImage::Format_ARGB32_Premultiplied), bounds, { 1920, 1080 },
            false };
    };
    // Both are scaled by 1280 / 1920 = 2/3 and measured from the edge of the area, not of the
    // film. The first therefore begins at 0, although the film begins at 160.
    const TCaptionPicture placed =
        PlaceSubPictures({ made({ 0, 30, 300, 60 }), made({ 480, 900, 960, 90 }) }, {}, area);
    ASSERT_EQ(placed.size(), 2u);
    EXPECT_EQ(placed[0].Rect(), QRect(0, 20, 200, 40));
    EXPECT_EQ(placed[1].Rect(), QRect(320, 600, 640, 60));
}

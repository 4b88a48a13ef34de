// measures filters: processor time of each picture filter for a 1080p picture on one thread, beside ffmpeg's
#include "measure/Table.h"

#include "tests/video/filters/Clip.h"

#include <QProcess>
#include <QTemporaryFile>

#include <cmath>

#include <sys/resource.h>

namespace {

constexpr int pictures = 12;

struct TCase {
    const char* Name;
    const char* Ours;
    QString Theirs; // the nearest that ffmpeg has
};

QString Kernel(const QString& weights) { return QString("convolution=%1:%1:%1").arg(weights); }

const TCase cases[] = {
    { "deinterlacer 1", "DeInterlace=1", "pp=li" },
    { "deinterlacer 2", "DeInterlace=2", "pp=lb" },
    { "deinterlacer 3", "DeInterlace=3", "pp=ci" },
    { "deinterlacer 4", "DeInterlace=4", "pp=l5" },
    { "deinterlacer 5", "DeInterlace=5", "pp=md" },
    { "deinterlacer 6", "DeInterlace=6", "pp=fd" },
    { "deinterlacer 7", "DeInterlace=7", "yadif" },
    { "preset 6", "PostProcessMode", "pp=ha|128|7/va|128|7/dr/fq|5" },
    { "second deblocker", "PostProcessMode PostProcMPlayer=0 PostProcNic", "pp=ha/va/dr/fq|5" },
    { "MPEG-4 deblocker", "PostProcessMode PostProcMPlayer=0 XVIDPostProcess", "pp=ha/va/fq|5" },
    { "fast shifted DCT", "PostProcessMode PostProcMPlayer=0 FastSppDeblocker", "fspp=4:3" },
    { "shifted DCT", "PostProcessMode PostProcMPlayer=0 SPPDeblocker", "spp=3:3" },
    { "seven-point DCT", "PostProcessMode PostProcMPlayer=0 PP7Deblocker", "pp7=3:hard" },
    { "level curve", "LevelControl", "lutyuv=y=val*1.1:u=val*1.1:v=val*1.1" },
    { "mirror", "ChangeLRFilter", "hflip" },
    { "grey", "GrayScaleFilter", "hue=s=0" },
    { "inverse", "InverseFilter", "negate" },
    { "automatic gain", "AutoLevelFilter", "eq=contrast=1.2" },
    { "vertical median", "MedianBlockFilter", "removegrain=4:0:0" },
    { "horizontal median", "MedianCrossFilter", "removegrain=4:0:0" },
    { "motion blur", "MotionBlur", "tblend=all_mode=average" },
    { "3 x 3 mean", "LowPassFilter", Kernel("1 1 1 1 1 1 1 1 1") },
    { "3 x 3 high pass", "HighPassFilter", Kernel("-1 -1 -1 -1 9 -1 -1 -1 -1") },
    { "3 x 3 sharpen", "SharpenFilter", Kernel("-1 -1 -1 -1 16 -1 -1 -1 -1") },
    { "cross mean", "MeanFilterY", "convolution=0 1 0 1 2 1 0 1 0" },
    { "sharpen colour", "MeanFilterUV", "unsharp=3:3:0:3:3:1" },
    { "Laplace", "LaplaceFilter", Kernel("-1 -1 -1 -1 8 -1 -1 -1 -1") },
    { "find edges", "EdgeFindFilter", Kernel("1 1 1 1 -2 1 -1 -1 -1") },
    { "enhance edges", "EdgeEnhanceFilter", Kernel("0 -1 0 -1 5 -1 0 -1 0") },
    { "emboss", "ColorEmbossFilter", Kernel("1 0 1 0 0 0 1 0 -2") },
    { "gain", "PictureProperty LumGain=150", "eq=contrast=1.2" },
    { "gamma", "PictureProperty GammaCorrection=150", "eq=gamma=1.5" },
    { "hue", "PictureProperty HUE=30", "hue=h=30" },
    { "min-max sharpener", "SharpenMode=1", "unsharp=3:3:1.25:3:3:0" },
    { "unsharp mask", "SharpenMode=2", "unsharp=3:3:1.25:3:3:0" },
    { "edge-mask sharpener", "SharpenMode=3", "unsharp=3:3:1.25:3:3:0" },
    { "adaptive sharpener", "SharpenMode=4", "unsharp=3:3:1.25:3:3:0" },
    { "warp", "UseWarSharpen WarSharpenMode=0", "cas=0.5:1" },
    { "adaptive warp", "UseWarSharpen", "cas=0.5:1" },
    { "blur", "Soften", "avgblur=1:1" },
    { "temporal smoother", "Denoise", "atadenoise=s=5:p=1" },
    { "3D denoiser", "Denoise3DUse", "hqdn3d=2:1.5:3:2.25" },
    { "plane shifts", "ImageOffset LumOffsetX=8 ChromOffsetX=4", "scroll=hpos=0.01" },
    { "grain", "AddNoise", "noise=c0s=30:c0f=u+t" },
    { "histogram", "HistogramFilter", "histogram=c=1" },
};

double ChildrenMs()
{
    rusage used;
    getrusage(RUSAGE_CHILDREN, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) * 1e3
        + double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e3;
}

double FfmpegMs(const QString& input, const QString& filter, int rounds) // for each picture, with its reading
{
    const double before = ChildrenMs();
    const QString command = "-v error -filter_threads 1 -stream_loop %1 %2 -vf \"%3\" -f null -";
    if (QProcess::execute("ffmpeg", QProcess::splitCommand(command.arg(rounds - 1).arg(input, filter))) != 0)
        return NAN; // later systems have no libpostproc, and so ffmpeg has no "pp" there
    return (ChildrenMs() - before) / (rounds * pictures);
}

} // namespace

// Words on the command line choose the cases that have them in their names.
int main(int count, char** words)
{
    QTemporaryFile file;
    file.open();
    QProcess::execute("ffmpeg",
        { "-v", "error", "-y", "-f", "lavfi", "-i", "testsrc2=s=1920x1080,noise=alls=8:allf=t", "-frames:v",
            QString::number(pictures), "-pix_fmt", "yuv420p", "-f", "rawvideo", file.fileName() });
    const TClip clip { { 1920, 1080 }, file.readAll() };
    if (clip.Count() != pictures)
        qFatal("ffmpeg made no pictures");
    const QString input = clip.AsInput() + " -i " + file.fileName();

    PrintHeading("ms for a 1080p picture", "ffmpeg");
    for (const TCase& each : cases) {
        const auto names = [&](const char* word) { return std::strstr(each.Name, word) != nullptr; };
        if (count > 1 && std::none_of(words + 1, words + count, names))
            continue;
        TFilterPasses passes;
        const TFilterChoice choice = ChoiceOf(each.Ours);
        const auto picture = MakePlanar(clip.Size);
        double ours = 0;
        for (int i = 0; i < 2 * pictures; i++) { // the first round fills tables and histories
            clip.Read(i % pictures, *picture);
            const double time = ProcessorMs([&] { passes.RunFiltersAfterResize(*picture, choice); }, 1);
            ours += i < pictures ? 0 : time / pictures;
        }
        const int rounds = ours > 20 ? 2 : 10;
        const double theirs = FfmpegMs(input, each.Theirs, rounds) - FfmpegMs(input, "null", rounds);
        PrintRow(qPrintable(QString(each.Name) + " (" + each.Theirs.section('=', 0, 0) + ')'), ours, theirs);
    }
}

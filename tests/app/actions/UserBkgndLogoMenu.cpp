#include "tests/app/actions/Actions.h"

#include "skin/controls/SkinPanel.h"

static bool StageIsRed(TTrial& trial)
{
    const QImage stage = trial.Player.Skin->MainPanel().grab().toImage();
    const QColor middle = stage.pixelColor(stage.width() / 2, stage.height() / 2);
    return middle.red() > 200 && middle.green() < 60;
}

static TPreparation WithLogo(const QString& name, const QString& ffmpeg)
{
    return [=](TTrial& trial) {
        MakeFolders(TLogos::OwnFolder());
        WriteFile(TLogos::OwnFolder() + name,
            ffmpeg.isEmpty() ? "<body bgcolor=red>" : *ReadFile(Media(name, "-f lavfi -i color=red:d=1 " + ffmpeg)));
        trial.Player.Logos->RefreshLogoList();
        Until([&] { return trial.Player.Logos->List().contains(TLogos::OwnFolder() + name); });
    };
}

static void ShowRed(TTrial& trial)
{
    WithLogo("red.png", "-frames 1")(trial);
    trial.Fire("UserBkgndLogoMenu/red.png");
    Until([&] { return StageIsRed(trial); });
}

static const TActions actions("UserBkgndLogoMenu", [] {
    const TDemand backgroundIsBack = Becomes([](TTrial& trial) { return !StageIsRed(trial); });
    const auto damage = [](TTrial& trial) {
        ShowRed(trial);
        WriteFile(TLogos::OwnFolder() + "red.png", "\x89PNG");
    };
    return TActions::TTable {
        { "LogoManageMenu", Idle, OpensWindow("LogoMagForm") },
        { "LogoFolderMenu", Idle, CallsOutside("Logo") },
        { "UserBkgndLogoMenu/red.jpg", Idle, Becomes(StageIsRed), WithLogo("red.jpg", "-frames 1") },
        { "UserBkgndLogoMenu/red.swf", Idle, Becomes(StageIsRed), WithLogo("red.swf", "-c:v flv") },
        { "UserBkgndLogoMenu/red.html", Idle, Becomes(StageIsRed), WithLogo("red.html", {}) },
        { "LogoOfSkinMenu", Idle, backgroundIsBack, ShowRed },
        { "LogoReloadMenu", Idle, backgroundIsBack, damage },
    };
});

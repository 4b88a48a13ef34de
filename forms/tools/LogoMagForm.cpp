#include "forms/tools/LogoMagForm.h"

#include "core/Colors.h"
#include "core/texts/MessageTable.h"
#include "forms/tools/ChoiceDialogs.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "skin/SkinOptions.h"
#include "skin/logos/Logos.h"
#include "widgets/MessageForm.h"

#include <QCheckBox>
#include <QComboBox>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

constexpr TMessage defaultUseLogo { "DefaultUseLogo", "(기본 로고)" };
constexpr TMessage kinds { "LogoKindsMsg", "그림, 플래시, 웹 페이지" };
constexpr TMessage reallyDelete { "LogoDeleteMsg", "%s 파일을 지울까요?" };
constexpr TMessage isThere { "LogoIsThereMsg", "같은 이름의 배경이 이미 있습니다." };

QString ErrorAbout(const QString& fileName) { return fileName + '\n' + qt_error_string(errno); }

} // namespace

TLogoMagForm::TLogoMagForm(TPlayer& player)
    : TDialog("LogoMagForm", "배경 관리", player.Window)
    , logos(*player.Logos)
    , list(new QListWidget(this))
{
    Rows().addWidget(list, 1);
    AddOptions(player.Options<TSkinOptions>());
    const auto ask = [this] {
        AskForFiles(this, { .Filter = kinds.Text() + '|' + QStringView(TLogos::Mask).toString() },
            [this](const QStringList& names) { Add(names.first()); });
    };
    Buttons({ { "CloseButton", "닫기", Accept }, { "AddButton", "추가...", Stay, ask },
        { "DeleteButton", "지우기", Stay, [this] { Delete(); } } });
    connect(list, &QListWidget::currentRowChanged, this, [this] {
        logos.LoadLogo(Chosen());
        Button("DeleteButton").setEnabled(FolderOfFile(Chosen()) == TLogos::OwnFolder());
    });
    Fill();
    logos.RefreshLogoList([form = QPointer(this)] {
        if (form)
            form->Fill();
    });
}

void TLogoMagForm::AddOptions(TSkinOptions& options)
{
    const auto check = [this](const char* name, const QString& text, TOption<bool>& option) -> QCheckBox& {
        QCheckBox& box = Check(name, text, bool(option));
        connect(&box, &QCheckBox::toggled, this, [&option](bool isOn) { option.Set(isOn); });
        return box;
    };
    QComboBox& mode =
        Choice("DrawMode", "그림 배치", { "가운데", "바둑판", "늘이기", "비율대로 늘이기" }, options.LogoDrawMode);
    connect(&mode, &QComboBox::activated, this, [&options](int chosen) { options.LogoDrawMode.Set(chosen); });
    QCheckBox& automatic = check("AutoColor", "그림에서 바탕색을 가져옴", options.LogoBkColorAutoDetect);

    auto* button = new QPushButton("고르기...", this);
    button->setAutoDefault(false);
    AddField("Color", "바탕색", *button).addStretch();
    EnableField(*button, !automatic.isChecked());
    connect(&automatic, &QCheckBox::toggled, button, [this, button](bool isOn) { EnableField(*button, !isOn); });
    connect(button, &QPushButton::clicked, this, [this, &options] {
        AskForColor(
            *this, ColorOfSetting(options.LogoBkColor), [&options](int color) { options.LogoBkColor.Set(color); });
    });
    check("Random", "시작할 때 무작위로 고름", options.LogoRandomSelect);
}

QString TLogoMagForm::Chosen() const
{
    return list->currentItem() ? list->currentItem()->data(Qt::UserRole).toString() : QString();
}

void TLogoMagForm::Fill()
{
    const QSignalBlocker quiet(list);
    list->clear();
    list->addItem(defaultUseLogo);
    for (const QString& name : logos.List())
        (new QListWidgetItem(ReadableNames(NameInFolder(name)), list))->setData(Qt::UserRole, name);
    list->setCurrentRow(int(logos.List().indexOf(logos.Current())) + 1);
    Button("DeleteButton").setEnabled(FolderOfFile(Chosen()) == TLogos::OwnFolder());
}

void TLogoMagForm::Add(const QString& fileName)
{
    const QString copy = TLogos::OwnFolder() + NameInFolder(fileName);
    Change(
        [=]() -> QString {
            const auto bytes = ReadFile(fileName);
            if (!bytes)
                return ErrorAbout(fileName);
            if (const auto old = ReadFile(copy))
                return old == bytes ? QString() : copy + '\n' + isThere.Text();
            QString error;
            MakeFolders(FolderOfFile(copy));
            return WriteFile(copy, *bytes, &error) ? QString() : error;
        },
        copy);
}

void TLogoMagForm::Delete()
{
    const QString name = Chosen();
    WideAsk(this, reallyDelete.With(ReadableNames(NameInFolder(name))),
        [this, name] { Change([name] { return RemoveFile(name) ? QString() : ErrorAbout(name); }, {}); });
}

void TLogoMagForm::Change(std::function<QString()> work, const QString& thenLoad)
{
    const auto error = std::make_shared<QString>();
    RunInBackground([error, work] { *error = work(); },
        [error, thenLoad, all = QPointer(&logos), form = QPointer(this)] {
            if (!error->isEmpty())
                ShowProblemBox(ReadableNames(*error));
            if (!all || !error->isEmpty())
                return;
            all->LoadLogo(thenLoad);
            all->RefreshLogoList([form] {
                if (form)
                    form->Fill();
            });
        });
}

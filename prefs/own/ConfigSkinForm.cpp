#include "prefs/own/ConfigSkinForm.h"

#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "skin/SkinHost.h"

#include <QHBoxLayout>
#include <QListWidget>

TConfigSkinForm::TConfigSkinForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player)
    , skins(new QListWidget(this))
{
    constexpr int linesShown = 6;
    skins->setObjectName("Skin");
    skins->setFixedHeight(linesShown * fontMetrics().lineSpacing());
    connect(skins, &QListWidget::currentRowChanged, this, [&player](int row) {
        if (const QString name = player.Skin->SkinList().value(row); !name.isEmpty())
            player.Skin->SelectSkin(name);
    });
    auto* line = new QHBoxLayout;
    line->addWidget(skins);
    AddField("Skin", "스킨", *line);
    AddRows(rows);
}

void TConfigSkinForm::Refresh()
{
    const QStringList names = player.Skin->SkinList();
    const qsizetype worn = names.indexOf(player.Skin->SkinName());
    const QSignalBlocker quiet(skins);
    if (skins->count() != names.size()) {
        skins->clear();
        for (const QString& name : names)
            skins->addItem(ReadableNames(name.startsWith(u'*') ? name.sliced(1) : name));
    }
    skins->setCurrentRow(int(worn >= 0 ? worn : std::max<qsizetype>(names.indexOf(Texts::DefaultSkin.Text()), 0)));
    TBaseConfigForm::Refresh();
}

void TConfigSkinForm::RestoreDefaults()
{
    StoreDefault("SkinFolder");
    player.Skin->SelectSkin(ValueOf("SkinFolder").toString());
    TBaseConfigForm::RestoreDefaults();
}

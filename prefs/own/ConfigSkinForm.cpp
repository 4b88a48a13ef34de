#include "prefs/own/ConfigSkinForm.h"

#include "core/texts/SharedTexts.h"
#include "skin/SkinHost.h"
#include "skin/package/SkinPackage.h"

#include <QHBoxLayout>
#include <QListWidget>

TConfigSkinForm::TConfigSkinForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player)
    , skins(new QListWidget(this))
{
    constexpr int linesShown = 6;
    skins->setObjectName("Skin");
    skins->setFixedHeight(linesShown * fontMetrics().lineSpacing());
    connect(skins, &QListWidget::currentItemChanged, this, [&player](const QListWidgetItem* item) {
        if (item)
            player.Skin->SelectSkin(item->data(Qt::UserRole).toString());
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
    QStringList listed;
    for (int row = 0; row < skins->count(); row++)
        listed += skins->item(row)->data(Qt::UserRole).toString();
    if (listed != names) {
        skins->clear();
        for (const QString& name : names)
            (new QListWidgetItem(TSkinPackage::CaptionOf(name), skins))->setData(Qt::UserRole, name);
    }
    skins->setCurrentRow(int(worn >= 0 ? worn : std::max<qsizetype>(names.indexOf(Texts::DefaultSkin.Text()), 0)));
    TBaseConfigForm::Refresh();
}

void TConfigSkinForm::RestoreDefaults()
{
    TBaseConfigForm::RestoreDefaults(); // may read the skin again, as if it were chosen
    player.Skin->SelectUsualSkin();
    Refresh();
}

#include "prefs/own/ConfigSlotForm.h"

#include "core/texts/MessageTable.h"
#include "engine/Player.h"
#include "subtitles/CaptionOptions.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>

namespace {

constexpr TMessageArray cfgCaptionTabStr { "CfgCaptionTabStr", "기본 자막", "두 번째 자막", "세 번째 자막" };

constexpr TPageRow ownLook[] = { Rows::Note("OwnLookNote",
    "스타일 자막과 그림 자막은 제 모양으로 나옵니다. 스타일 자막은 \"스타일 자막\" 페이지에서 바꿀 수 있습니다.") };

constexpr auto slotProperty = "Slot"; // of the window
constexpr const char* likeFirstNames[] = { "", "CaptionSecDefault", "CaptionThrDefault", "" };

QString SuffixOf(int slot) { return slot == 0 ? QString() : u'_' + QString::number(slot); }

} // namespace

TConfigSlotForm::TConfigSlotForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player)
    , slotChoice(new QComboBox(this))
    , likeFirst(new QCheckBox("기본 자막과 같게", this))
{
    constexpr TMessage messages { "CfgMessageSlotMsg", "메시지" };
    slotChoice->setObjectName("Slot");
    slotChoice->setProperty("IsData", true);
    for (int slot = 0; slot < captionSlots; slot++)
        slotChoice->addItem(cfgCaptionTabStr[slot]);
    slotChoice->addItem(messages);
    connect(slotChoice, &QComboBox::activated, this, [this](int slot) {
        window()->setProperty(slotProperty, slot);
        Refresh();
    });
    likeFirst->setObjectName("LikeFirst");
    connect(likeFirst, &QCheckBox::clicked, this, [this](bool isOn) {
        Store(likeFirstNames[Slot()], int(isOn));
        Refresh();
    });

    auto* line = new QHBoxLayout;
    line->addWidget(slotChoice, 1);
    line->addWidget(likeFirst);
    AddField("Slot", "대상", *line);
    AddRows(ownLook);
    AddRows(rows);
}

int TConfigSlotForm::Slot() const { return window()->property(slotProperty).toInt(); }

void TConfigSlotForm::Refresh()
{
    const QVariant follows = ValueOf(likeFirstNames[Slot()]);
    slotChoice->setCurrentIndex(Slot());
    likeFirst->setEnabled(follows.isValid());
    likeFirst->setChecked(follows.toBool());
    TBaseConfigForm::Refresh();
}

void TConfigSlotForm::RestoreDefaults()
{
    Store(likeFirstNames[Slot()], 0); // or it would be the first slot's values that go back
    TBaseConfigForm::RestoreDefaults();
    StoreDefault(likeFirstNames[Slot()]);
    Refresh();
}

// A slot that looks like the first shows the first one's values.
std::vector<TOptionRow*> TConfigSlotForm::OptionsNamed(const QString& name) const
{
    const auto own = TBaseConfigForm::OptionsNamed(name + SuffixOf(StyleSetOfSlot(*player.Settings, Slot())));
    return own.empty() ? TBaseConfigForm::OptionsNamed(name) : own;
}

bool TConfigSlotForm::IsInUse(const TPageRow& row) const
{
    static const QStringList ofFirstOnly { "CaptionAutoAddBR", "CaptionIdxSubPos" };
    // Messages have a font, colours and a place on their own page.
    static const QStringList notForMessages { "CaptionFontNameMain", "CaptionLineNum", "CaptionCharset",
        "CaptionPrimColor", "CaptionPrimTrans", "CaptionAlign", "CaptionParaAlign", "CaptionAutoParaAlign",
        "CaptionOneTwoLine", "CaptionVert", "CaptionTagIgnore", "CaptionRotate", "CaptionPos", "CaptionScreenPos",
        "CaptionPercent", "CaptionTBPixel", "CaptionLRPercent", "CaptionLimitFrame" };
    if (Slot() == messageSlot && notForMessages.contains(row.Name))
        return false;
    return StyleSetOfSlot(*player.Settings, Slot()) == Slot() && (Slot() == 0 || !ofFirstOnly.contains(row.Name))
        && TBaseConfigForm::IsInUse(row);
}

QStringList TConfigSlotForm::OptionNames() const
{
    QStringList names { likeFirstNames[1], likeFirstNames[2] };
    for (const QString& name : TBaseConfigForm::OptionNames()) {
        for (int slot = 0; slot <= messageSlot; slot++)
            names += name + SuffixOf(slot);
    }
    return names;
}

#include "forms/television/ChannelListForm.h"

#include "capture/television/Television.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

constexpr int highestChannel = 9999;

QString StandardText(int standard)
{
    const auto& names = AnalogStandardNames();
    return standard > 0 && standard <= int(names.size()) ? names[size_t(standard) - 1] : QString();
}

QStringList RowOf(const TChannel& channel)
{
    return { QString::number(channel.Number), channel.Name, StandardText(channel.Standard) };
}

} // namespace

TChannelListForm::TChannelListForm(TPlayer& player)
    : TDialog("WDMMagForm", "채널 관리자", player.Window)
    , TPlayerListener(player.Listeners)
    , television(*player.Television)
    , currentChannel(television.Find<IAMTuner>()->Channel())
    , list(new QTreeWidget(this))
{
    list->setObjectName("List");
    list->setRootIsDecorated(false);
    list->setHeaderLabels({ "채널", "이름", "방송 방식" });
    list->setMinimumWidth(56 * fontMetrics().horizontalAdvance(u'0'));
    Rows().addWidget(list);

    number = &Number("Number", "채널", 0, 0, highestChannel, {});
    name = &Edit("Name", "이름", {});
    standard = &Choice("Standard", "방송 방식", {}, -1);
    standard->addItem("-");
    for (const QString& each : AnalogStandardNames())
        standard->addItem(each);
    if (television.IsDigital())
        EnableField(*standard, false);
    Buttons({
        { "OkButton", "확인", Accept, [this] { this->television.SetChannels(channels); } },
        { "AddButton", "추가", Stay, [this] { Add(); } },
        { "DeleteButton", "삭제", Stay, [this] { Delete(); } },
        { "CancelButton", "취소", Cancel },
    });

    connect(list, &QTreeWidget::currentItemChanged, this, &TChannelListForm::ShowChosen);
    connect(number, &QSpinBox::valueChanged, this, &TChannelListForm::TakeFields);
    connect(name, &QLineEdit::textEdited, this, &TChannelListForm::TakeFields);
    connect(standard, &QComboBox::activated, this, &TChannelListForm::TakeFields);
    Reload();
}

void TChannelListForm::Reload()
{
    channels = television.Channels();
    list->clear();
    for (const TChannel& channel : channels)
        new QTreeWidgetItem(list, RowOf(channel));
    const auto current = std::ranges::find(channels, currentChannel, &TChannel::Number);
    list->setCurrentItem(list->topLevelItem(current != channels.end() ? int(current - channels.begin()) : 0));
    ShowChosen();
}

TChannel* TChannelListForm::Chosen()
{
    const int row = list->indexOfTopLevelItem(list->currentItem());
    return row >= 0 && row < int(channels.size()) ? &channels[size_t(row)] : nullptr;
}

void TChannelListForm::ShowChosen()
{
    const TChannel* chosen = Chosen();
    const TChannel channel = chosen ? *chosen : TChannel();
    {
        const QSignalBlocker quiet(number);
        number->setValue(channel.Number);
    }
    name->setText(channel.Name);
    standard->setCurrentIndex(StandardText(channel.Standard).isEmpty() ? 0 : channel.Standard);
    EnableField(*number, chosen);
    EnableField(*name, chosen);
    EnableField(*standard, chosen && !television.IsDigital());
    Button("DeleteButton").setEnabled(chosen);
}

void TChannelListForm::TakeFields()
{
    TChannel* chosen = Chosen();
    if (!chosen)
        return;
    *chosen = { number->value(), name->text(), standard->currentIndex() };
    const QStringList texts = RowOf(*chosen);
    for (int column = 0; column < int(texts.size()); column++)
        list->currentItem()->setText(column, texts[column]);
}

// The channel that is watched, unless it has its row; then the one behind the highest.
void TChannelListForm::Add()
{
    const bool isListed = std::ranges::find(channels, currentChannel, &TChannel::Number) != channels.end();
    const int highest = isListed ? std::ranges::max(channels, {}, &TChannel::Number).Number : 0;
    const TChannel added { isListed ? std::min(highest + 1, highestChannel) : currentChannel };
    channels.push_back(added);
    list->setCurrentItem(new QTreeWidgetItem(list, RowOf(added)));
    ShowChosen();
    name->setFocus();
}

void TChannelListForm::Delete()
{
    const int row = list->indexOfTopLevelItem(list->currentItem());
    if (row < 0)
        return;
    channels.erase(channels.begin() + row);
    const QSignalBlocker quiet(list);
    delete list->takeTopLevelItem(row);
    ShowChosen();
}

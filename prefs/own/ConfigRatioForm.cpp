/*
 * Edits a person's own ratios, which are stored as two byte arrays of doubles, widths in one and
 * heights in the other, paired by position. Ratios joins them to sizes and StoreRatios splits them
 * again, so adding and removing work on a plain vector. After a change both arrays are stored
 * first, then ListAgain and the page's refresh follow. Removing also adjusts "VideoExtendMode",
 * whose numbers depend on the positions in the list.
 */
#include "prefs/own/ConfigRatioForm.h"

#include <QDoubleSpinBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QtEndian>

// Two lists of doubles, one for each side.
constexpr auto widthsName = "ImageExtXScale", heightsName = "ImageExtYScale";

TConfigRatioForm::TConfigRatioForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player, rows)
    , list(new QListWidget(this))
{
    constexpr int linesShown = 6;
    list->setObjectName("Ratios");
    list->setFixedHeight(linesShown * fontMetrics().lineSpacing());
    const auto side = [this](const char* name, double value) {
        auto* field = new QDoubleSpinBox(this);
        field->setObjectName(name);
        field->setRange(0.1, 100);
        field->setValue(value);
        return field;
    };
    QDoubleSpinBox* width = side("RatioWidth", 21);
    QDoubleSpinBox* height = side("RatioHeight", 9);

    auto* line = new QHBoxLayout;
    auto* buttons = new QVBoxLayout;
    auto* sides = new QHBoxLayout;
    sides->addWidget(width);
    sides->addWidget(new QLabel(":", this));
    sides->addWidget(height);
    buttons->addLayout(sides);
    AddButton(*buttons, "AddButton", "추가", [this, width, height] {
        std::vector<QSizeF> ratios = Ratios();
        // The sides are compared and not their quotient, so 32 : 18 can stand beside 16 : 9.
        if (const QSizeF typed(width->value(), height->value()); std::ranges::count(ratios, typed) == 0)
            ratios.push_back(typed);
        StoreRatios(ratios);
    });
    removeButton = &AddButton(*buttons, "RemoveButton", "빼기", [this] { Remove(list->currentRow()); });
    buttons->addStretch();
    line->addWidget(list, 1);
    line->addLayout(buttons);
    AddField("Ratios", "사용자 비율", *line);
}

std::vector<QSizeF> TConfigRatioForm::Ratios() const
{
    const QByteArray widths = ValueOf(widthsName).toByteArray(), heights = ValueOf(heightsName).toByteArray();
    constexpr qsizetype size = sizeof(double);
    std::vector<QSizeF> ratios;
    // Stops at the shorter array and leaves out a partial number at the end: 20 bytes of widths
    // and 16 of heights give two ratios.
    for (qsizetype at = 0; at + size <= std::min(widths.size(), heights.size()); at += size)
        ratios.emplace_back(
            qFromLittleEndian<double>(widths.data() + at), qFromLittleEndian<double>(heights.data() + at));
    return ratios;
}

void TConfigRatioForm::StoreRatios(const std::vector<QSizeF>& ratios)
{
    const auto append = [](QByteArray& bytes, double number) {
        bytes.resize(bytes.size() + qsizetype(sizeof number));
        // end() is taken after the resize, so the number fills the eight bytes just added.
        qToLittleEndian(number, bytes.end() - sizeof number);
    };
    QByteArray widths, heights;
    for (const QSizeF ratio : ratios) {
        append(widths, ratio.width());
        append(heights, ratio.height());
    }
    Store(widthsName, widths);
    Store(heightsName, heights);
    ListAgain();
    Refresh();
}

// Each ratio has two modes, which count from 1. The chosen one stays the same ratio.
void TConfigRatioForm::Remove(int index)
{
    std::vector<QSizeF> ratios = Ratios();
    if (index < 0 || index >= std::ssize(ratios))
        return;
    // Index 1 owns modes 3 and 4. If it goes, mode 5 becomes 3, modes 3 and 4 become 0, and modes
    // 1 and 2 stay.
    if (const int mode = ValueOf("VideoExtendMode").toInt(); mode > 2 * index)
        Store("VideoExtendMode", mode > 2 * index + 2 ? mode - 2 : 0);
    ratios.erase(ratios.begin() + index);
    StoreRatios(ratios);
}

void TConfigRatioForm::Refresh()
{
    const int marked = list->currentRow();
    list->clear();
    // Five significant digits are shown, so 2.35294 reads 2.3529; the stored number keeps its
    // precision.
    for (const QSizeF ratio : Ratios())
        list->addItem(QStringLiteral("%1 : %2").arg(ratio.width(), 0, 'g', 5).arg(ratio.height(), 0, 'g', 5));
    // If the last of four rows is removed, row 3 becomes row 2. An empty list gives -1, which
    // marks nothing.
    list->setCurrentRow(std::min(std::max(marked, 0), list->count() - 1));
    removeButton->setEnabled(list->count() > 1); // an empty list is filled again at the next start
    TBaseConfigForm::Refresh();
}

void TConfigRatioForm::RestoreDefaults()
{
    // Both arrays are reset before ListAgain, since a new one beside an old one would pair the
    // wrong sides.
    StoreDefault(widthsName);
    StoreDefault(heightsName);
    ListAgain();
    TBaseConfigForm::RestoreDefaults();
}

QStringList TConfigRatioForm::OptionNames() const
{
    return TBaseConfigForm::OptionNames() << widthsName << heightsName;
}

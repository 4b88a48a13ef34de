#include "prefs/RowControl.h"

#include "core/AppPaths.h"
#include "core/Colors.h"
#include "core/texts/FontFamily.h"
#include "core/texts/MessageTable.h"
#include "forms/tools/ChoiceDialogs.h"
#include "forms/tools/FileQuestion.h"
#include "platform/threads/Inquiry.h"
#include "widgets/Look.h"
#include "widgets/URLDragDrop.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFontDatabase>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QSlider>
#include <QTimeEdit>

#include <cmath>
#include <string_view>

namespace {

constexpr TMessage secondsUnit { "CfgSecondsUnit", "초" };

template <class Control> Control* Named(const TPageRow& row, QWidget* parent, const char* ending = "")
{
    auto* control = new Control(parent);
    control->setObjectName(QLatin1String(row.Name) + QLatin1String(ending));
    return control;
}

QHBoxLayout& LineOf(QWidget& holder)
{
    auto* line = new QHBoxLayout(&holder);
    line->setContentsMargins({});
    line->setSpacing(Look::RowGap);
    return *line;
}

int FieldWidth(const QWidget& control)
{
    return control.fontMetrics().horizontalAdvance("-0000.0 ms") + 2 * Look::Margin;
}

class TCheckControl : public TRowControl {
public:
    TCheckControl(const TPageRow& row, QWidget& page)
        : box(Named<QCheckBox>(row, &page))
    {
        Widget = box;
        box->setText(row.Label);
        QObject::connect(box, &QCheckBox::toggled, box, [this](bool isOn) { Changed(int(isOn)); });
    }
    void Show(const QVariant& value) override { box->setChecked(value.toBool()); }

private:
    QCheckBox* box;
};

// With or without a slider.
class TNumberControl : public TRowControl {
public:
    TNumberControl(const TPageRow& row, QWidget& page)
        : row(row)
    {
        Widget = new QWidget(&page);
        QHBoxLayout& line = LineOf(*Widget);
        if (row.Kind == TPageRow::Slider) {
            slider = Named<QSlider>(row, Widget, "Slider");
            slider->setOrientation(Qt::Horizontal);
            slider->setPageStep(std::max((row.Most - row.Least) / 10, 1));
            QObject::connect(slider, &QSlider::valueChanged, slider, [this](int value) { Changed(value); });
            line.addWidget(slider, 1);
        }
        field = Named<QDoubleSpinBox>(row, Widget);
        field->setDecimals(row.Decimals);
        field->setSingleStep(std::max(1 / row.Per, std::pow(10, -row.Decimals)));
        const bool isInSeconds = row.Unit == std::string_view("s"); // the only unit that has a word of its own
        const QString unit = isInSeconds ? secondsUnit : QString(row.Unit);
        field->setSuffix(unit.isEmpty() ? unit : u' ' + unit);
        field->setKeyboardTracking(false); // "1" on its way to "100" isn't a wish
        field->setFixedWidth(FieldWidth(page));
        QObject::connect(
            field, &QDoubleSpinBox::valueChanged, field, [this](double shown) { Changed(shown * this->row.Per); });
        line.addWidget(field);
        if (!slider)
            line.addStretch();
        Widget->setFocusProxy(field);
    }

    // The range makes room for a stored number that the player uses.
    void Show(const QVariant& value) override
    {
        const double stored =
            row.IsClamped ? std::clamp<double>(value.toDouble(), row.Least, row.Most) : value.toDouble();
        const double least = std::min<double>(row.Least, stored), most = std::max<double>(row.Most, stored);
        field->setRange(least / row.Per, most / row.Per);
        field->setValue(stored / row.Per);
        if (slider) {
            slider->setRange(int(least), int(most));
            slider->setValue(int(stored));
        }
    }

private:
    const TPageRow row;
    QSlider* slider = nullptr;
    QDoubleSpinBox* field;
};

TChoices ChoicesOf(const QString& table)
{
    static const QRegularExpression numbered("^([0-9,]+)=");
    TChoices choices;
    int value = 0;
    for (QString text : table.split(u'|', Qt::SkipEmptyParts)) {
        QVariantList alike;
        if (const auto numbers = numbered.match(text); numbers.hasMatch()) {
            for (const QString& number : numbers.captured(1).split(u','))
                alike += number.toInt();
            value = alike.takeFirst().toInt();
            text.remove(0, numbers.capturedLength());
        }
        choices.push_back({ value++, text, alike });
    }
    return choices;
}

TChoices Fonts()
{
    TChoices choices;
    for (const QString& family : QFontDatabase::families())
        choices.push_back({ family, family });
    return choices;
}

// The choices come from a table, or from a list that a worker makes.
class TChoiceControl : public TRowControl {
public:
    TChoiceControl(const TPageRow& row, TPlayer& player, QWidget& page)
        : row(row)
        , player(player)
        , box(Named<QComboBox>(row, &page))
    {
        Widget = box;
        box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        box->setMaxVisibleItems(24);
        box->setProperty("IsData", !*row.Choices);
        Fill(ChoicesOf(row.Choices));
        QObject::connect(box, &QComboBox::activated, box, [this] { Changed(box->currentData()); });
    }

    void Show(const QVariant& value) override
    {
        shown = row.Kind == TPageRow::Font ? AvailableFamily(value.toString()) : value;
        if (row.Kind == TPageRow::Font && box->findData(shown) < 0)
            box->insertItem(0, shown.toString(), shown);
        const int index = box->findData(shown);
        box->setCurrentIndex(index >= 0 ? index : std::max(box->findData(Meaning(shown)), 0));
    }

    QVariant Meaning(const QVariant& value) const override
    {
        const auto found = std::ranges::find_if(
            choices, [&](const TChoice& choice) { return choice.Value == value || choice.Alike.contains(value); });
        return found == choices.end() ? row.Otherwise : found->Value;
    }

    void ListAgain() override
    {
        if (*row.Choices)
            return;
        inquiry.Ask([job = row.Lister ? row.Lister(player) : Fonts](std::stop_token) { return job(); },
            [this](const TChoices& found) {
                Fill(found);
                Show(shown);
            });
    }

private:
    void Fill(const TChoices& listed)
    {
        choices = listed;
        box->clear();
        for (const TChoice& choice : choices)
            box->addItem(choice.Text, choice.Value);
    }

    const TPageRow row;
    TPlayer& player;
    QComboBox* box;
    TChoices choices;
    QVariant shown;
    Inquiry inquiry;
};

// A folder also has a button.
class TTextControl : public TRowControl {
public:
    TTextControl(const TPageRow& row, QWidget& page)
    {
        Widget = new QWidget(&page);
        QHBoxLayout& line = LineOf(*Widget);
        edit = Named<QLineEdit>(row, Widget);
        line.addWidget(edit);
        Widget->setFocusProxy(edit);
        QObject::connect(edit, &QLineEdit::editingFinished, edit, [this] {
            if (edit->isModified())
                Changed(edit->text());
        });
        if (row.Kind != TPageRow::Folder)
            return;
        TakeDroppedFile(*edit);
        auto* button = new QPushButton("...", Widget);
        button->setAutoDefault(false);
        button->setFixedWidth(std::max(2 * Look::Margin, button->sizeHint().height())); // it grows with the letters
        line.addWidget(button);
        QObject::connect(button, &QPushButton::clicked, button, [this] {
            const QString start = edit->text().isEmpty() ? QString() : ExpandAppRelativePath(edit->text()) + u'/';
            AskForFiles(Widget, { .Kind = TFileQuestion::Folder, .Start = start },
                [this](const QStringList& names) { Changed(names.value(0)); });
        });
    }
    void Show(const QVariant& value) override
    {
        edit->setText(value.toString());
        edit->setCursorPosition(0);
    }

private:
    QLineEdit* edit;
};

class TLinesControl : public TRowControl {
public:
    TLinesControl(const TPageRow& row, QWidget& page)
        : edit(Named<QPlainTextEdit>(row, &page))
    {
        constexpr int lines = 5;
        Widget = edit;
        edit->setTabChangesFocus(true);
        edit->setFixedHeight(lines * edit->fontMetrics().lineSpacing());
        QObject::connect(edit, &QPlainTextEdit::textChanged, edit, [this] { Changed(edit->toPlainText()); });
    }
    void Show(const QVariant& value) override
    {
        if (edit->toPlainText() != value.toString())
            edit->setPlainText(value.toString());
    }

private:
    QPlainTextEdit* edit;
};

// Stored colours have blue in their highest byte.
class TColorControl : public TRowControl {
public:
    TColorControl(const TPageRow& row, QWidget& page)
        : button(Named<QPushButton>(row, &page))
    {
        Widget = button;
        button->setAutoDefault(false);
        button->setFixedWidth(FieldWidth(page));
        button->setIconSize({ button->width() - Look::Margin, page.fontMetrics().ascent() });
        QObject::connect(button, &QPushButton::clicked, button,
            [this] { AskForColor(*button, color, [this](int chosen) { Changed(chosen); }); });
    }
    void Show(const QVariant& value) override
    {
        const int stored = value.toInt();
        const bool isOfLook = stored >> 24 != 0; // it names no colour: letters keep their own
        color = isOfLook ? Look::Text : ColorOfSetting(stored);
        QPixmap patch(button->iconSize());
        patch.fill(color);
        button->setIcon(patch);
        button->setToolTip(color.name());
    }

private:
    QPushButton* button;
    QColor color;
};

// Among the two digits of an hour no further one fits, so a click marks them: what is typed then takes their place.
class TTimeEdit : public QTimeEdit {
public:
    explicit TTimeEdit(QWidget* parent)
        : QTimeEdit(parent)
    {
        lineEdit()->installEventFilter(this);
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (watched == lineEdit() && event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText())
            setSelectedSection(currentSection());
        return QTimeEdit::eventFilter(watched, event);
    }
};

// Stored as the second of the day.
class TTimeControl : public TRowControl {
public:
    TTimeControl(const TPageRow& row, QWidget& page)
        : edit(Named<TTimeEdit>(row, &page))
    {
        Widget = edit;
        edit->setDisplayFormat("HH:mm");
        edit->setKeyboardTracking(false);
        edit->setFixedWidth(FieldWidth(page));
        QObject::connect(
            edit, &QTimeEdit::timeChanged, edit, [this](QTime time) { Changed(QTime(0, 0).secsTo(time)); });
    }
    void Show(const QVariant& value) override { edit->setTime(QTime(0, 0).addSecs(value.toInt())); }

private:
    QTimeEdit* edit;
};

} // namespace

std::unique_ptr<TRowControl> TRowControl::Make(const TPageRow& row, TPlayer& player, QWidget& page)
{
    switch (row.Kind) {
    case TPageRow::Number:
    case TPageRow::Slider:
        return std::make_unique<TNumberControl>(row, page);
    case TPageRow::Choice:
    case TPageRow::Font:
        return std::make_unique<TChoiceControl>(row, player, page);
    case TPageRow::Text:
    case TPageRow::Folder:
        return std::make_unique<TTextControl>(row, page);
    case TPageRow::Lines:
        return std::make_unique<TLinesControl>(row, page);
    case TPageRow::Color:
        return std::make_unique<TColorControl>(row, page);
    case TPageRow::TimeOfDay:
        return std::make_unique<TTimeControl>(row, page);
    default:
        return std::make_unique<TCheckControl>(row, page);
    }
}

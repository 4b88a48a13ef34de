// Finds what a window's controls say in a language file.
#include "core/texts/SharedTexts.h"
#include "widgets/Dialog.h"
#include "widgets/Hinted.h"
#include "widgets/Translator.h"

#include <QAbstractButton>
#include <QAction>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QListWidget>
#include <QPointer>
#include <QTabWidget>
#include <QTreeWidget>

namespace {

constexpr auto lineBreak = "#13";
constexpr int leastFontSize = 5; // in points; smaller numbers stand for "as it is"

QString Decoded(QString text) { return text.replace(lineBreak, "\n"); }

// A break ends a line, so the last needs none.
QStringList Lines(const QString& text)
{
    QStringList lines = text.split(lineBreak);
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

void UseFont(QWidget& control, const QString& name, int size)
{
    QFont font = control.font();
    if (!name.isEmpty())
        font.setFamily(name);
    if (size >= leastFontSize)
        font.setPointSize(size);
    if (font != control.font())
        control.setFont(font);
}

// One window's section.
class TFormTexts {
public:
    TFormTexts(const TIniFile& file, const QString& form)
        : file(file)
        , form(form)
    {
    }

    QString Read(const QString& key, const QString& standard) const { return file.ReadString(form, key, standard); }

    void Translate(QObject& control) const;
    void SetFont(QWidget& control, const QString& nameKey, const QString& sizeKey) const;

private:
    template <class Set> void Replace(const QString& key, Set set) const
    {
        if (file.ValueExists(form, key))
            set(file.ReadString(form, key));
    }
    template <class Set> void ReplaceItems(const QString& key, int count, Set set) const
    {
        for (int i = 0; i < count; i++)
            Replace(key + QString::number(i), [&](const QString& text) { set(i, text); });
    }
    void TranslateTree(QTreeWidget& tree, const QString& name) const;
    void TranslateLabel(QLabel& label, const QString& name) const;
    void TranslateBox(QComboBox& box, const QString& name) const;
    void TranslateButton(QObject& control, const QString& name) const;
    QStringList Credits(const QString& name) const;
    bool IsForm(QStringView name) const { return form.compare(name, Qt::CaseInsensitive) == 0; }

    const TIniFile& file;
    const QString form;
};

void TFormTexts::SetFont(QWidget& control, const QString& nameKey, const QString& sizeKey) const
{
    const TLanguageFonts fonts = LanguageFonts();
    UseFont(control, Read(nameKey, fonts.GlobalFontName), file.ReadInteger(form, sizeKey, fonts.GlobalFontSize));
}

// The kinds are told apart in this order: some of them are also others.
void TFormTexts::Translate(QObject& control) const
{
    const QString name = control.objectName();
    if (auto* widget = qobject_cast<QWidget*>(&control); widget && widget->testAttribute(Qt::WA_SetFont))
        SetFont(*widget, name + ".Font", name + ".FontSize");

    if (auto* item = qobject_cast<QAction*>(&control)) {
        Replace(name + ".Caption", [&](const QString& text) { item->setText(text); });
    } else if (auto* tree = qobject_cast<QTreeWidget*>(&control)) {
        TranslateTree(*tree, name);
    } else if (control.property("Format").isValid()) {
        Replace(name + ".Format", [&](const QString& text) { control.setProperty("Format", Decoded(text)); });
    } else if (auto* label = qobject_cast<QLabel*>(&control)) {
        TranslateLabel(*label, name);
    } else if (auto* hinted = dynamic_cast<IHinted*>(&control)) {
        Replace(name + ".Hint", [&](const QString& text) { hinted->TakeHint(text); });
    } else if (control.property("Caption").isValid()) {
        if (!IsForm(u"ConfigForm")) // there it names the page that is open
            Replace(name + ".Caption", [&](const QString& text) { control.setProperty("Caption", text); });
    } else if (auto* checks = qobject_cast<QListWidget*>(&control)) {
        UseFont(*checks, checks->window()->font().family(), 0);
    } else if (auto* box = qobject_cast<QComboBox*>(&control)) {
        if (!IsForm(u"PlayListForm") && !box->property("IsData").toBool()) // there it holds albums
            TranslateBox(*box, name);
    } else if (control.property("Lines").isValid()) {
        control.setProperty("Lines", Credits(name));
    } else if (auto* header = qobject_cast<QHeaderView*>(&control)) {
        for (int i = 0; IsForm(u"CaptionExplorerForm") && i < header->count(); i++)
            header->model()->setHeaderData(i, header->orientation(), Texts::CapExpHeaderTitle[i].Text());
    } else if (auto* radio = dynamic_cast<TRadioGroup*>(&control)) {
        Replace(name + ".Caption", [&](const QString& text) { radio->setTitle(text); });
        Replace(name + ".Items", [&](const QString& text) { radio->SetItems(Lines(text)); });
    } else {
        TranslateButton(control, name);
    }
}

void TFormTexts::TranslateLabel(QLabel& label, const QString& name) const
{
    if (!label.property("IsData").toBool())
        Replace(name + ".Caption", [&](const QString& text) { label.setText(Decoded(text)); });
    if (label.testAttribute(Qt::WA_SetFont)) // the file's font for all goes before the label's own
        UseFont(label, LanguageFonts().GlobalFontName, LanguageFonts().GlobalFontSize);
}

void TFormTexts::TranslateBox(QComboBox& box, const QString& name) const
{
    ReplaceItems(name + ".Item", box.count(), [&](int i, const QString& text) { box.setItemText(i, text); });
    if (box.currentIndex() < 0)
        box.setCurrentIndex(0);
}

// A number that is left out is an empty line, and a long run of them is the end.
QStringList TFormTexts::Credits(const QString& name) const
{
    constexpr int mostMisses = 11, linesBehind = 6;
    QStringList lines;
    for (int misses = 0; misses < mostMisses;) {
        const QString key = name + ".Item" + QString::number(lines.size());
        misses = file.ValueExists(form, key) ? 0 : misses + 1;
        lines += Read(key, " ");
    }
    return lines + QStringList(linesBehind, " ");
}

// With a heading it is a table, without one the tree of a window's pages.
void TFormTexts::TranslateTree(QTreeWidget& tree, const QString& name) const
{
    if (!tree.isHeaderHidden()) {
        ReplaceItems(name + ".Column", tree.columnCount(),
            [&](int i, const QString& text) { tree.headerItem()->setText(i, text); });
        return;
    }
    int number = 0;
    for (QTreeWidgetItemIterator item(&tree); *item; ++item)
        Replace(name + ".Item" + QString::number(number++), [&](const QString& text) { (*item)->setText(0, text); });
}

void TFormTexts::TranslateButton(QObject& control, const QString& name) const
{
    Replace(name + ".Caption", [&](const QString& text) {
        if (auto* button = qobject_cast<QAbstractButton*>(&control)) {
            button->setText(text);
        } else if (auto* box = qobject_cast<QGroupBox*>(&control)) {
            box->setTitle(text);
        } else if (auto* page = qobject_cast<QWidget*>(&control); page && page->parentWidget()) {
            if (auto* tabs = qobject_cast<QTabWidget*>(page->parentWidget()->parentWidget()))
                tabs->setTabText(tabs->indexOf(page), text);
        }
    });
}

} // namespace

void TranslateForm(const TIniFile& file, QWidget& form)
{
    if (form.objectName().isEmpty())
        return;
    const TFormTexts texts(file, form.objectName());
    form.setWindowTitle(Decoded(texts.Read("Caption", form.windowTitle())));
    texts.SetFont(form, "Font.Name", "Font.Size");
    const auto children = form.findChildren<QObject*>();
    const std::vector<QPointer<QObject>> controls(children.begin(), children.end()); // new texts may replace some
    for (const auto& control : controls) {
        const auto* widget = qobject_cast<QWidget*>(control.data());
        if (control && !control->objectName().isEmpty() && !(widget && widget->isWindow()))
            texts.Translate(*control);
    }
}

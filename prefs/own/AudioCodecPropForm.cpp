#include "prefs/own/AudioCodecPropForm.h"

#include "engine/Playback.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/GraphTools.h"
#include "filterbase/graph/MediaTypes.h"
#include "prefs/pages/filters/AudioCodecProp.h"

#include <QBoxLayout>
#include <QComboBox>

#include <algorithm>

namespace {

constexpr const char* families[] = { "CodecAC3", "CodecDTS", "CodecMPEG" };
constexpr auto shownName = families[2]; // in the rows

bool IsOfFamily(const QString& name)
{
    return std::ranges::any_of(Rows::audioFamily, [&](const TPageRow& row) { return name == row.Name; });
}

QString NameIn(const char* family, const QString& name) { return family + name.mid(qsizetype(qstrlen(shownName))); }

// The family of the sound that plays.
int FamilyNow(const TPlayer& player)
{
    const auto graph = player.Playback->Graph();
    const auto decoder = graph ? FindFilterByClassID(*graph, CLSID_FFAudioCodec) : nullptr;
    const auto codec = decoder ? GetAudioCodecInfo(InputsOf(*decoder).front()->Type()).Code : TAudioCodec::Unknown;
    return codec == TAudioCodec::Ac3 ? 0 : codec == TAudioCodec::Dts ? 1 : 2;
}

} // namespace

TAudioCodecPropForm::TAudioCodecPropForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player)
    , familyChoice(new QComboBox(this))
{
    familyChoice->setObjectName("Family");
    familyChoice->addItems({ "AC-3", "DTS", "MP3, AAC, ..." });
    familyChoice->setProperty("IsData", true);
    familyChoice->setCurrentIndex(FamilyNow(player));
    connect(familyChoice, &QComboBox::activated, this, [this] { Refresh(); });
    AddRows(Rows::ownDecoder);
    auto* line = new QHBoxLayout;
    line->addWidget(familyChoice);
    AddField("Family", "형식", *line);
    AddRows(Rows::audioFamily);
    AddRows(rows);
}

std::vector<TOptionRow*> TAudioCodecPropForm::OptionsNamed(const QString& name) const
{
    return TBaseConfigForm::OptionsNamed(
        IsOfFamily(name) ? NameIn(families[familyChoice->currentIndex()], name) : name);
}

QStringList TAudioCodecPropForm::OptionNames() const
{
    QStringList names;
    for (const QString& name : TBaseConfigForm::OptionNames()) {
        if (!IsOfFamily(name))
            names += name;
        for (const char* family : families) {
            if (IsOfFamily(name))
                names += NameIn(family, name);
        }
    }
    return names;
}

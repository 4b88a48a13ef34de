/*
 * Gives randomly chosen options random values, shaped by the type of their standard value.
 * ChangeAnOption works on the options it is handed, while ShakeSettings opens the settings file
 * itself and calls it 0 to 99 times. `media` must not be empty, because a choice divides by the
 * count.
 */
#include "tests/storm/Options.h"

#include "app/AllOptions.h"
#include "tests/storm/Tell.h"

void ChangeAnOption(TOptionGroups& options, TChance& chance, const QStringList& media)
{
    const auto groups = options.All();
    const auto& rows = chance.AnyOf(groups)->Rows();
    if (rows.empty())
        return;
    TOptionRow& row = *chance.AnyOf(rows);
    if (row.Name == u"PlayPriorityClass") // on a busy machine the least one looks like a hang
        return;
    const QVariant standard = row.Standard();
    QVariant value;
    // Half of the numbers are 0 or 1, a quarter 0 to 11, and a quarter lie from 100 below the
    // standard to 99 above it.
    if (standard.typeId() == QMetaType::Int)
        value = chance.Once(2) ? chance.Below(2)
            : chance.Once(2)   ? chance.Below(12)
                               : standard.toInt() + chance.Below(200) - 100;
    else if (standard.typeId() == QMetaType::Double)
        value = standard.toDouble() * chance.Below(30) / 10;
    else if (standard.typeId() == QMetaType::QString)
        value = chance.Once(2) ? chance.AnyOf(media) : QString::number(chance.Below(100));
    else
        value = QByteArray(chance.Below(100), char(chance.Below(256)));
    // Told before it is taken, so that if the value brings the program down, the last line names
    // it.
    Tell("Option", row.Name + '=' + value.toString());
    row.Take(value);
    row.Save();
}

void ShakeSettings(TChance& chance, const QStringList& media)
{
    TSettingsStore settings(FindSettingsFile());
    ListAllOptions(settings);
    for (int i = chance.Below(100); i > 0; i--)
        ChangeAnOption(settings.Options(), chance, media);
}

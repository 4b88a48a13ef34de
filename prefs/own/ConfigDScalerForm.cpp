/*
 * Fills a plug-in page with the filters held by the DScaler host, and puts the settings of the
 * marked one below. Building the rows first compares the folder with what the host knows and loads
 * again if a file is new. Rows reach their filter by its index in the host's list, so they fit the
 * list as it was when they were built. When the mark moves, the old settings widget is thrown away
 * and a new one made.
 */
#include "prefs/own/ConfigDScalerForm.h"

#include "core/AppPaths.h"
#include "engine/Player.h"
#include "filterbase/PlugInModule.h"
#include "plugins/PlugIns.h"
#include "plugins/pictures/DScalerPlugIns.h"
#include "prefs/own/DScalerChangeClass.h"

#include <QHBoxLayout>

// Whether files have come since the filters were loaded.
static bool HasNewFiles(const QStringList& files, const std::vector<std::unique_ptr<TDScalerFilter>>& filters)
{
    QStringList known;
    for (const auto& filter : filters)
        known += filter->Path;
    // Files with a reported problem count as known too; otherwise one that never becomes a filter
    // would cause a new load whenever the rows are built.
    for (const TPlugInProblem& problem : PlugInProblems())
        known += problem.FileName;
    // A file that has gone doesn't count as a change, and an empty folder gives false.
    return !std::ranges::all_of(files, [&](const QString& file) { return known.contains(file); });
}

TConfigDScalerForm::TConfigDScalerForm(TPlayer& player, TPageRows rows)
    : TConfigPlugInForm(player, rows)
    , place(new QHBoxLayout)
{
    AddWide(*place);
}

QString TConfigDScalerForm::Folder() const { return ExpandAppRelativePath(ValueOf("DScalerFilterPath").toString()); }

QStringList TConfigDScalerForm::Files() const { return FindPlugIns(Folder(), u"FLT_") + FindPlugIns(Folder(), u"DI_"); }

std::vector<TConfigPlugInForm::TModule> TConfigDScalerForm::Modules()
{
    TDScalerPlugIns& host = *player.PlugIns->DScaler;
    if (HasNewFiles(Files(), host.Filters()))
        host.LoadAgain();
    std::vector<TModule> rows;
    for (size_t i = 0; const auto& filter : host.Filters()) {
        // The index is copied and the filter looked up at the click; at() throws if the list has
        // become shorter.
        rows.push_back({ filter->Path, filter->Name, filter->Enabled,
            [&host, i](bool isOn) { host.Enable(*host.Filters().at(i), isOn); }, {} });
        if (filter->HasUI())
            rows.back().Configure = [this, &host, i] { host.Filters().at(i)->ShowUI(player.Window->winId()); };
        i++;
    }
    return rows;
}

void TConfigDScalerForm::LoadAgain() { player.PlugIns->DScaler->LoadAgain(); }

void TConfigDScalerForm::MarkChanged()
{
    // takeAt() hands over the layout item but doesn't free its widget, so both are freed here.
    while (QLayoutItem* old = place->takeAt(0)) {
        old->widget()->deleteLater();
        delete old;
    }
    // Below zero no row is marked, and the place stays empty.
    if (Marked() >= 0)
        place->addWidget(new TDScalerChangeClass(*player.PlugIns->DScaler, size_t(Marked()), *this));
}

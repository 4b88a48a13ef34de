// Finds the way from an output to a renderer: directly, through filters that are in the graph, and then through
// candidates, best merit first. What fails is undone, so a graph holds only what plays.
//
// One thread uses it at a time, as the graph sees to for those that connect through it.
#pragma once

#include "engine/builder/GraphFilter.h"
#include "engine/builder/UnrenderedPin.h"
#include "filterbase/formats/ContainerFormat.h"
#include "platform/graph/FilterGraph.h"

#include <QFile>

class TCustomGraphBuilder : public Connector {
public:
    // What may be tried, besides the filters that the machine has registered.
    void AddCandidate(std::unique_ptr<TBaseGraphFilter> candidate);
    void AddRegisteredCandidates(const std::vector<TypePair>& types); // the machine's best filter for exactly these

    Result Connect(FilterGraph& graph, OutputPin& from, InputPin* to) override;       // null: to a renderer
    Result RenderOutputs(FilterGraph& graph, Filter& filter, InputPin* to = nullptr); // the free ones of a filter

    // The player's own parsers. Once one has handed a file over, no other is offered it.
    void BeginFile() { isHandedOver = false; }
    bool MayTry(const Guid& classId) const;
    void NoteOpened(Filter& source, bool hasTaken); // or a splitter, once it was shown the file

    // What was tried, made or not, in its order; and what nothing could take.
    const QStringList& Tried() const { return tried; }
    void NoteTried(const QString& name);
    const std::vector<TUnrenderedPin>& UnrenderedPins() const { return unrendered; }
    void WriteLogTo(const QString& fileName);

    // The first that plays a role, of the filters that it has found a way through and of what was added here.
    template <class Role> std::shared_ptr<Role> FindExtraInterface() const
    {
        for (const auto& each : extraObjects) {
            if (auto role = Query<Role>(each.lock()))
                return role;
        }
        return nullptr;
    }
    void AddExtraObject(const std::shared_ptr<Object>& object) { extraObjects.push_back(object); }

    // To be set before it connects anything.
    TFilterContext Context;
    TContainerCode ContainerCode = TContainerCode::Unknown;
    bool RenderTildePins = false;                                 // outputs whose name begins with "~" too
    bool SkipsPictures = false;                                   // covers too: a file only adds its sound
    bool UseWaveOutSPDIF = false;                                 // compressed sound goes to a device of its own
    enum TLinkInfo { NoLinkInfo, LinkedFilters, LinkingFilters }; // a person looks on; the last shows both
    int LinkInfo = NoLinkInfo;

private:
    struct TAttempt;
    struct TEntry;

    Result RenderFreeOutputs(FilterGraph& graph, Filter& filter, InputPin* to);
    void HandOver(Filter& splitter, const QString& reason);
    bool ThroughPresent(TAttempt& attempt);
    bool ThroughCandidates(TAttempt& attempt);
    template <class Way> bool Try(TAttempt& attempt, Way way);
    bool Through(TAttempt& attempt, Filter& filter, const TBaseGraphFilter* candidate = nullptr);
    bool Through(TAttempt& attempt, const TBaseGraphFilter& candidate);
    void ShowFilterLinkInfo(const TBaseGraphFilter& candidate, const QString& name, bool isConnected);
    void NoteFault(const TAttempt& attempt, const std::shared_ptr<const TBaseGraphFilter>& candidate);
    std::vector<TEntry> ListCandidates(const TAttempt& attempt) const;
    Result ConnectInput(const TAttempt& attempt, Filter& filter);
    void NoteUnrendered(const TAttempt& attempt);
    std::vector<TypePair> PairsToMatch(OutputPin& from) const;
    void WriteLog(const char* what, const QString& name, const Guid& classId, const QString& remark = {});

    std::vector<std::shared_ptr<TBaseGraphFilter>> candidates;
    std::vector<const TBaseGraphFilter*> activeChain; // on the way that is being built
    std::vector<std::weak_ptr<Object>> extraObjects;
    std::vector<Guid> failed; // modules' filters that threw something; this graph does without them
    int currentStream = 0;    // goes up with each output of a filter that has several
    std::vector<TUnrenderedPin> unrendered;
    QStringList tried;
    bool isHandedOver = false;
    QFile log;
};

// The machine's filters that name one of the types on their inputs, and can be made. Best merit first.
std::vector<const RegisteredFilter*> ListMatchingFilters(const std::vector<TypePair>& types);

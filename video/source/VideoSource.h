// Makes pictures at a steady rate out of nothing: music's picture, a slide show of photos, or one still. Its samples
// have no times, and are shown as they come.
#pragma once

#include "filterbase/FilterContext.h"
#include "platform/graph/Filter.h"
#include "platform/graph/Roles.h"

class TSoundWindow;
class TVideoSourceStream;
class TVisualizerManager;

class TVideoSource : public Filter, public IFileSourceFilter {
public:
    enum TScreen { Effects, Shapes, Black, Album }; // as "AudioVisScreen" stores it

    // What "AudioVisScreen" says. The album is the song's folder and those of "SVAddFolderList".
    TVideoSource(const TFilterContext& context, std::shared_ptr<TVisualizerManager> effects, const QString& song);
    // A slide show of the pictures among these files. It begins with the one that is loaded; where that is damaged,
    // with the next good one, or the one before. A photo at rest is delivered once, and again when it is asked for.
    // One that `givesWay` doesn't go on by itself: who asks `HasStood` decides what follows.
    TVideoSource(
        const TFilterContext& context, const QStringList& fileList, bool goesBack = false, bool givesWay = false);
    // This picture, again and again.
    TVideoSource(const TFilterContext& context, const QImage& still);
    ~TVideoSource() override;

    Guid ClassId() const override;
    std::vector<Pin*> Pins() override;
    OutputPin& Output();

    // Fails for a film, and when no picture of the list can be read.
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;
    QString FileName() const override; // of the picture that is shown; any thread

    // From any thread; none of them waits for drawing.
    std::shared_ptr<TSoundWindow> Sound() const; // what is drawn of it
    void SetTexts(const QString& title, const QStringList& albumLines);
    void StepPicture(bool forward);
    void SetList(const QStringList& photos, bool givesWay); // as it is now; the shown photo stays
    bool HasStood() const;                                  // a photo that gives way has had its time
    void GoOnTo(const QString& photo);
    void DeliverAgain();
    void SetHeld(bool held);       // the shown picture stays, but for steps
    void SetStopped(bool stopped); // nothing is drawn or delivered meanwhile

private:
    const std::unique_ptr<TVideoSourceStream> stream;
};

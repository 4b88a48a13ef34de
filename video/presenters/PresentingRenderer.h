// Renderer filters that show their pictures under a presenter.
#pragma once

#include "platform/filters/PictureRenderer.h"
#include "video/presenters/Presenter.h"
#include "video/transform/TextLayer.h"

inline constexpr Guid CLSID_VideoMixingRenderer = "{B87BEB7B-8D29-423F-AE4D-6582C10175AC}"_guid;
inline constexpr Guid CLSID_VideoMixingRenderer9 = "{51B4ABF3-748F-4E3B-A276-C828330E926A}"_guid;
inline constexpr Guid CLSID_EnhancedVideoRenderer = "{FA10746C-9B63-4B6C-BC49-FC300EA5F256}"_guid;

class TPresentingRenderer : public PictureRenderer, public ITextLayer {
public:
    TPresentingRenderer(const Guid& classId, std::shared_ptr<TPresenter> presenter);
    ~TPresentingRenderer() override;

    const std::shared_ptr<TPresenter> Presenter;

    Guid ClassId() const override { return classId; }
    void SetScreen(std::shared_ptr<Screen> screen) override;
    void LayTexts(TCaptionPicture texts, QSize picture, bool atOnce) override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
    Result SetInputType(const MediaType& type) override;
    void PictureComes(Time position, Time due) override;
    void Reset() override;

private:
    struct TScaledText {
        qint64 Original; // its cacheKey
        QRect Part;      // of it
        QImage Picture;
    };

    void PutTexts(Time due); // with textLock held
    TScaledText Scaled(const QImage& text, QRect part, QSize size) const;

    const Guid classId;

    std::mutex textLock; // guards what follows
    TCaptionPicture texts;
    QSize textsOf;             // the picture that their places belong to
    bool mayShowTexts = false; // the layer isn't known to be empty
    std::vector<TScaledText> scaledTexts;
};

// Ends the graph in the kinds in which the transform's own output shows the picture. The transform's samples are that
// output's frame buffers, and this keeps their time.
class TTransformOutput : public TPresentingRenderer {
public:
    explicit TTransformOutput(std::shared_ptr<TPresenter> output);

    // Between connecting the transform's input and its output: the presenter chooses among what that can make.
    void ChooseLayout(const OutputPin& transform, bool useYuvSurfaces);
};

std::shared_ptr<TPresentingRenderer> CreateMixingRenderer(bool preferVMR7);
std::shared_ptr<TPresentingRenderer> CreateShapedRenderer();

// The transform's own outputs.
std::shared_ptr<TTransformOutput> CreateDirectDrawOutput();
std::shared_ptr<TTransformOutput> LoadExternalRendererDll(); // it is built in, and is OpenGL; null: there is none here
std::shared_ptr<TTransformOutput> CreatePresenter(
    int kind); // 0 TPlainPresenter, 1 TShaderPresenter, else TRgbPresenter

// The layouts that a presenter which is handed finished pictures can ask for.
#pragma once

#include "platform/graph/MediaType.h"

#include <optional>
#include <span>
#include <vector>

enum class FrameBufferFormat { YUY2, RGB32, RGB24, RGB565, RGB555, YV12, IYUV, YVYU, UYVY };
using TAllowedLayouts = std::vector<FrameBufferFormat>; // of the YUV ones; RGB always is

// Best first.
inline constexpr FrameBufferFormat everyLayout[] = { FrameBufferFormat::YV12, FrameBufferFormat::IYUV,
    FrameBufferFormat::YUY2, FrameBufferFormat::UYVY, FrameBufferFormat::YVYU, FrameBufferFormat::RGB32,
    FrameBufferFormat::RGB24, FrameBufferFormat::RGB565, FrameBufferFormat::RGB555 };

std::optional<FrameBufferFormat> LayoutOf(const MediaType& type);
FrameBufferFormat FirstAllowedLayout(std::span<const FrameBufferFormat> known, const TAllowedLayouts& allowed);

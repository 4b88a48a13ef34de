// An OpenGL context of a thread's own, for a window or for drawing into memory. Needs no card.
#pragma once

#include <cstdint>
#include <memory>

class GlContext {
public:
    static std::unique_ptr<GlContext> ForWindow(uint32_t window);
    static std::unique_ptr<GlContext> ForMemory();
    ~GlContext(); // on the thread that made it

    bool HasWindow() const { return surface; }
    bool IsSoftware() const; // drawn by the processor after all
    void Swap();

private:
    GlContext() = default;
    bool Make(uint32_t window, uint32_t visual);

    void* display = nullptr;
    void* surface = nullptr;
    void* context = nullptr;
};

bool HasGraphicsCard(); // asks without starting OpenGL, which takes its time

// Pixel shaders in the older shading language, as people have collected them, made into GLSL 3.30.
#pragma once

#include <QString>

#include <string>

struct TranslatedShader {
    std::string source; // a whole fragment shader; it reads `coordinate0` and the constants
    QString complaint;  // of the compiler; empty when all is well
};

// The shader's constants c0, c1 ... in this array of vec4.
constexpr char shaderConstants[] = "constants";

TranslatedShader TranslateShader(const QString& source);

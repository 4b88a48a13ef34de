#pragma once

#include <cstddef>

float DotProduct(const float* a, const float* b, size_t count);

#pragma once

void RegisterOwnFilters(); // all of them, before any graph is built; it makes none and loads nothing

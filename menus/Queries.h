// The answers to commands/QueryCodes.h.
#pragma once

struct TPlayer;

void AddQueries(TPlayer& player);

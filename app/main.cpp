// The player's entry.
#include "app/start/Start.h"

int main(int argc, char** argv) { return StartPlayer(argc, argv); }

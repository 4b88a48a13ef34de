// The player's entry.
#include "app/Start.h"

int main(int argc, char** argv) { return StartPlayer(argc, argv); }

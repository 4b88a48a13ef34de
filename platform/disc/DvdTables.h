#pragma once

#include <dvdread/dvd_reader.h>

// Whether all lengths and places in the tables of a DVD lie inside them. libdvdread trusts some, and so does libdvdnav.
bool AreTablesWhole(dvd_reader_t* disc);

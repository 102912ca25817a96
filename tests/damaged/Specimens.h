#pragma once
#include "Tarvek/StoredObject.h"

// Small stored documents that between them hold every class of the module: some of today, and all the older ones.
std::vector<StoredValue> makeSpecimens();

// The bytes of three of them.
std::string annotatedStoreys();
std::string railingsOnHosts();
std::string olderStairsWithRails();

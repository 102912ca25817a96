#pragma once
#include "Tarvek/StoredObject.h"

// Small stored documents that between them hold every class of the module: some of today, and all the older ones.
std::vector<StoredValue> makeSpecimens();
std::vector<std::string> specimensOfToday();  // as bytes

// Four of them.
std::string annotatedStoreys();
std::string castStairsOnFloor();
std::string railingsOnHosts();
std::string olderStairsWithRails();

bool isOfTheModule(const ARuntimeClass* record);  // not of the host, nor of the tests

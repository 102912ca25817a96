/*
 * Keeps one pointer to the service constructed last, which its destructor clears only while it
 * still points there.
 */
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"

namespace {
constinit DLLAccess_AscendraDB* instance = nullptr;
}

DLLAccess_AscendraDB* DLLAccess_AscendraDB::getInstance() { return instance; }
DLLAccess_AscendraDB::DLLAccess_AscendraDB() { instance = this; }
DLLAccess_AscendraDB::~DLLAccess_AscendraDB() {
  if (instance == this) instance = nullptr;
}

#include "frame/DLLAccess_AscendraDBImpl.h"

namespace {
DLLAccess_AscendraDBImpl service;
}

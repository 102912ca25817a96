#pragma once
#include "frame/RailingEnumerations.h"
#include "frame/StairsEnumerations.h"

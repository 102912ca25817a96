#pragma once
// The headers that nearly every file includes.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <numeric>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Trf.h"
#include "Tarvek/Vectors.h"

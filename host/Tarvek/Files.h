#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "Tarvek/Err.h"

using ByteSink = std::function<void(std::string_view)>;

// Replaces the file, or the target of a link, in one go: the bytes go to a new file beside it, which takes its place
// once it is safely written. After a failure, or an exception of `produce`, the old file is as it was.
Err writeFile(const std::string& path, const std::function<void(const ByteSink&)>& produce);
Err writeFile(const std::string& path, std::string_view bytes);

// Nothing when the file cannot be read.
std::optional<std::string> readFile(const std::string& path);

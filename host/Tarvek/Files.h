#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "Tarvek/Err.h"

// Replaces the file in one go: the bytes go to a file beside it, which takes its place once it is safely written. After
// a failure the old file is as it was.
Err writeFile(const std::string& path, std::string_view bytes);

// Nothing when the file cannot be read.
std::optional<std::string> readFile(const std::string& path);

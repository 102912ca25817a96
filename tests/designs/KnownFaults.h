#pragma once
#include <algorithm>
#include <initializer_list>
#include <string_view>

// What the short stretch of every build leaves out, because it fails today. Whoever mends a fault takes its row out.
struct KnownFault {
  std::string_view shape, law, fault;
};
inline constexpr std::initializer_list<KnownFault> knownFaults{};

inline bool isKnownToFail(std::string_view shape, std::string_view law) {
  return std::ranges::any_of(knownFaults,
                             [&](const KnownFault& known) { return known.shape == shape && known.law == law; });
}

#pragma once

class ADocument;

namespace RailingUtils {

// Makes the type that new railings take. There is none so far.
inline void addDefaultNewRailingSystemType(ADocument*) {}

}  // namespace RailingUtils

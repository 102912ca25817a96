#pragma once
#include <string>
#include <vector>

#include "Tarvek/DebugLog.h"
#include "Tarvek/Engine.h"
#include "layout/CurveChain.h"

// The record as a document gives it back.
template <class T>
T storedAndLoaded(const T& record) {
  StoredObject stored;
  engine::storeParts(T::s_GetARunTimeClass(), &record, stored);
  T loaded;
  LoadContext context;
  engine::loadParts(T::s_GetARunTimeClass(), &loaded, stored, context);
  return loaded;
}

// Lines through the points; segment i has the element id 10 + i.
template <class Chain>
Chain chainOf(const std::vector<XYZ>& points) {
  Chain chain;
  for (std::size_t i = 1; i < points.size(); ++i)
    chain.acquireToBack(makeOwner<GLine>(points[i - 1], points[i]), static_cast<std::int64_t>(9 + i), -1, false, true);
  return chain;
}

// The texts of the debug warnings since the last call.
inline std::vector<std::string> takeWarnings() {
  std::vector<std::string> texts;
  for (const DebugWarning& warning : debugWarnings()) texts.push_back(warning.message.utf8());
  debugWarnings().clear();
  return texts;
}

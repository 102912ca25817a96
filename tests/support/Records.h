#pragma once
#include "Tarvek/Engine.h"
#include "layout/CurveChain.h"
#include "support/Loops.h"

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

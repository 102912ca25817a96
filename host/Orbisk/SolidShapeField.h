/*
 * Stores a shared solid shape pointer as a class field: a null pointer is written as a none value
 * and read back as null, and visiting returns false without calling the visitor.
 */
#pragma once
#include "Orbisk/SolidShape.h"
#include "Tarvek/ADDTable.h"

// Lets classes have shapes as stored fields. Copies share the shape.
template <>
struct detail::FieldTraits<SolidShapePtr> {
  static constexpr FieldType type{14, 1, 0};
  static void assign(SolidShapePtr& to, const SolidShapePtr& from) { to = from; }
  static StoredValue store(const SolidShapePtr& v) { return v ? v->store() : StoredValue(); }
  static void load(SolidShapePtr& v, const StoredValue& s, LoadContext&) {
    v = s.isNone() ? nullptr : SolidShape::load(s);
  }
  static bool visit(SolidShapePtr&, const ARuntimeClass*, const ValueVisitor&) { return false; }
};

#pragma once
#include "designs/laws/ShownBodies.h"

// The faces of some bodies on which one can stand, searched from above by their outlines.
class Treads {
 public:
  void add(const ShownBody& body);  // which must outlive this; its supports do not count
  void add(const Face& face);       // a loose one; if it is curved, a narrow one

  struct Tread {
    double z;         // at the point, or at the edge nearest to it
    double distance;  // in plan; 0 on the tread
  };
  // Of those whose height there lies within the bounds the nearest, and of equally near ones the highest.
  std::optional<Tread> findNearest(const XYZ& point, double reach, double lowest, double highest) const;

 private:
  struct Outlined {
    std::vector<std::vector<XYZ>> loops;  // closed
    Outline box;
    XYZ point, normal;
    bool isPlanar;
    const ShownBody* body = nullptr;  // of a curved one

    double getHeightAt(const XYZ& place, const XYZ& edge) const;
  };
  void add(const Face& face, const Trf& placement, const ShownBody* body);

  std::vector<Outlined> m_treads;
};

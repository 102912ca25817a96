#pragma once
#include "Tarvek/XYZ.h"

// An affine transform: three axes and the origin. Left-handed frames are legal.
struct Trf {
  static constexpr bool storedAsNumbers = true;
  static ARuntimeClass* s_GetARunTimeClass();

  XYZ x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, origin;

  bool operator==(const Trf&) const = default;

  XYZ transformPoint(const XYZ& p) const { return x * p.x + y * p.y + z * p.z + origin; }
  XYZ transformVector(const XYZ& v) const { return x * v.x + y * v.y + z * v.z; }

  void setVectors(const XYZ& xAxis, const XYZ& yAxis, const XYZ& zAxis, const XYZ& newOrigin);
  void getVectors(XYZ& xAxis, XYZ& yAxis, XYZ& zAxis, XYZ& itsOrigin) const;
  const XYZ& getTransformedOrigin() const { return origin; }

  void setToTranslation(const XYZ& v);
  void setToRotation(const XYZ& direction, double angle);
  void setToRotationAtPoint(const XYZ& point, const XYZ& axis, double angle);
  void setToScaling(double factor);
  void setToMirror(const XYZ& planePoint, const XYZ& planeNormal);

  bool invert();  // false, and unchanged, when singular
  double determinant() const;
  bool isIdentity() const;
  bool isTranslation() const;
  bool isEqual(const Trf& other, double tolerance) const;
  bool isConformal(bool* mirrors = nullptr) const;

  // The transform that applies b first, then a.
  static Trf concatTrf(const Trf& a, const Trf& b);
};

// The transform that takes the first frame to the second one.
Trf findTrf(const Trf& from, const Trf& to);
// The same for frames given by a point, a direction and an up vector; false when one is degenerate.
bool findRigidBodyTrf(const XYZ& p0, const XYZ& t0, const XYZ& up0, const XYZ& p1, const XYZ& t1, const XYZ& up1,
                      Trf& out);
// A pure shift answers true, axis (0,0,1) and angle 0.
bool extractRotationAxisAndAngle(const Trf& trf, XYZ& axis, double& angle);

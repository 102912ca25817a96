/*
 * Makes a solid from faces with keys, and gives the faces of an operation's result their keys
 * again, one for each face in order.
 */
#include "Orbisk/ShellBuilders.h"

#include <TopoDS_Face.hxx>
#include <TopoDS_Solid.hxx>

#include "Orbisk/KernelParts.h"

BuiltSolid closeShell(const NamedFaces& faces) {
  BuiltSolid result;
  std::vector<TopoDS_Face> shell;
  for (const auto& [face, key] : faces) {
    shell.push_back(face);
    result.keys.push_back(key);
  }
  result.shape = std::make_shared<SolidShape>(solidWithin(shell));
  return result;
}

std::optional<BuiltSolid> renamed(std::optional<DerivedShape> shape, const std::vector<FaceHist>& keys,
                                  const FaceHist& cap) {
  if (!shape || shape->faces.empty()) return {};
  BuiltSolid result{std::move(shape->shape), {}};
  // With 6 keys, number 6 gets the cap's key, and so does -1.
  for (int from : shape->faces)
    result.keys.push_back(from >= 0 && from < std::ssize(keys) ? keys[static_cast<std::size_t>(from)] : cap);
  return result;
}

#include "Orbisk/SolidBuilders.h"

#include <BRep_Builder.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>

BuiltSolid closeShell(const std::vector<std::pair<TopoDS_Face, FaceHist>>& faces) {
  const BRep_Builder builder;
  TopoDS_Shell shell;
  builder.MakeShell(shell);
  BuiltSolid result;
  for (const auto& [face, key] : faces) {
    builder.Add(shell, face);
    result.keys.push_back(key);
  }
  shell.Closed(true);
  TopoDS_Solid solid;
  builder.MakeSolid(solid);
  builder.Add(solid, shell);
  result.shape = std::make_shared<SolidShape>(solid);
  return result;
}

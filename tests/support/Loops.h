#pragma once
#include <cstdio>
#include <string>
#include <vector>

#include "Orbisk/CurveLoop.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Vectors.h"

// An open loop of lines through the points; the lines have the ids 1, 2, ...
inline CurveLoop polyline(const std::vector<XYZ>& points) {
  CurveLoop loop;
  for (std::size_t i = 1; i < points.size(); ++i) {
    auto line = makeOwner<GLine>(points[i - 1], points[i]);
    line->setId(static_cast<CurveId>(i));
    loop.append(std::move(line));
  }
  return loop;
}

inline CurveLoop closedPolyline(std::vector<XYZ> points) {
  points.push_back(points.front());
  CurveLoop loop = polyline(points);
  loop.updateOpenStatus();
  return loop;
}

inline Owner<CurveLoop> owned(CurveLoop loop) { return makeOwner<CurveLoop>(std::move(loop)); }

// Level, counter-clockwise for from < to.
inline Owner<GArc> levelArc(const XYZ& centre, double radius, double from, double to) {
  auto arc = makeOwner<GArc>(centre, XYZ(0, 0, from < to ? 1 : -1), XYZ(1, 0, 0), radius);
  from < to ? arc->boundCurve(from, to) : arc->boundCurve(-from, -to);
  return arc;
}

// To four decimals: "(1,0,2)".
inline std::string show(const XYZ& point) {
  std::string text;
  for (const double value : {point.x, point.y, point.z}) {
    char number[40];
    std::snprintf(number, sizeof number, "%g", std::round(value * 1e4) / 1e4 + 0.0);
    text += (text.empty() ? "(" : ",") + std::string(number);
  }
  return text + ")";
}

// The corners of a loop: "(0,0,0)-(4,0,0)~(4,2,0)", with ~ before the end of a curved piece and a blank at a gap.
inline std::string show(const CurveLoop* loop) {
  if (!loop) return "none";
  std::string text;
  std::string end;
  for (int i = 0; i < loop->numCurves(); ++i) {
    const GCurve* curve = loop->getCurve(i);
    const std::string start = show(curve->getEnd(0));
    if (start != end) text += (text.empty() ? "" : " ") + start;
    end = show(curve->getEnd(1));
    text += (curve->curveType() == CurveType::Line ? "-" : "~") + end;
  }
  return text;
}
inline std::string show(const Owner<CurveLoop>& loop) { return show(loop.get()); }
inline std::string show(const CurveLoop& loop) { return show(&loop); }

// The debug warnings since the last call.
inline std::vector<std::string> takeWarnings() {
  std::vector<std::string> texts;
  for (const DebugWarning& warning : debugWarnings()) texts.emplace_back(warning.message.c_str());
  debugWarnings().clear();
  return texts;
}

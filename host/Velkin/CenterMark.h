#pragma once

class DBView;
class GArc;
class GGroup;

// Adds the cross at the centre of a level arc, at one size on the paper. Unless it is visible it only serves
// references.
void addCenterGroup(GGroup& group, const GArc& arc, const DBView& view, bool isVisible);

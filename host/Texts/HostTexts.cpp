// What the host says itself, and the words that all its modules share.
#include "Tarvek/TextTable.h"

// Pairs each text key with the English wording shown to the user. Warnings first say what is wrong
// and then what to do about it. The limit of 30,000 feet repeats largestLength from the validation
// header, and 30,000 times 0.3048 gives the 9,144 m; both texts that name it must follow a change
// of that constant. Keys stand in ASCII order, where T comes before the underscore, so
// NOT_ONE_LOOP precedes NO_LOOPS. Long texts are split into adjacent literals that the language
// joins without a gap, so the space at the end of a piece is part of the sentence.
static const TextTable hostTexts{
    {"IDS_BASIC_WARNING", "The element breaks a rule of its type or does not fit its place. Check its values."},
    {"IDS_CANNOT_REGENERATE", "The change cannot be carried through. Take it back, or try it with other values."},
    {"IDS_CANT_COPY_STAIRS_LEVEL_HEIGHT",
     "The stairs cannot be copied into the multistory stairs: the story has another height. Copy it to a story of the "
     "same height."},
    {"IDS_CURVE_TOO_SHORT", "The line is too short. Lengthen or delete it."},
    {"IDS_DEFAULT", "Default"},
    {"IDS_DELETE_ELEMENTS", "Delete the elements"},
    {"IDS_ELEMENT_TOO_SMALL", "The element is too small to be made. Give it a larger size."},
    {"IDS_EXPLICIT", "No level"},
    {"IDS_INVALID_SKETCH", "The sketch does not describe a valid shape. Correct its lines."},
    {"IDS_LINES_OVERLAP", "Lines of the sketch overlap. Trim or delete one of them."},
    {"IDS_LOOPS_INTERSECT", "Lines of the sketch cross each other. Let them meet at their ends only."},
    {"IDS_NONE", "None"},
    {"IDS_NONE_CAPITAL_ANGLE_BRACKETS", "<None>"},
    {"IDS_NOT_ENOUGH_RISERS", "There are too few risers. Draw at least two."},
    {"IDS_NOT_ONE_LOOP", "The sketch holds more than one loop. Keep only one."},
    {"IDS_NOT_POSSIBLE_HERE",
     "The selected elements do not allow this here. They may be locked, be part of another element, lie outside "
     "what is being edited, or have no room for it."},
    {"IDS_NO_FULL_CIRCLES", "This sketch cannot hold a full circle. Draw arcs instead."},
    {"IDS_NO_LOOPS", "The sketch is empty. Draw its lines first."},
    {"IDS_OPEN_LOOP", "The lines of the sketch do not close. Join their open ends."},
    {"IDS_PROFILE", "Profile"},
    {"IDS_SKETCH_CANNOT_TILT", "The element lies level and cannot be tilted. Turn it about a vertical axis."},
    {"IDS_SKETCH_TOO_LARGE",
     "The lines of the sketch reach further than 30,000 feet (9,144 m). Bring them closer together."},
    {"IDS_THICKNESS", "Thickness"},
    {"IDS_UNJOIN", "Release the join"},
    {"IDS_VALUE_NOT_ALLOWED",
     "The parameter does not take this value. Choose one of its list, or enter a number within its bounds: a size is "
     "greater than zero, and no length is beyond 30,000 feet (9,144 m)."},
    {"String_Tolvane_QuitSketching", "Leave the sketch"},
    {"String_Velkin_QuitSketching", "Leave the sketch"},
    {"String_Velkin_TagHorizontal", "Horizontal"},
    {"String_Velkin_TagVertical", "Vertical"},
};

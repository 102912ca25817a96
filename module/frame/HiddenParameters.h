#pragma once

class Element;

// Whether editors list the parameters that users do not see; a condition for property tables.
bool areHiddenParametersShown(const Element&);

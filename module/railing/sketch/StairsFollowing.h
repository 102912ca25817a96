#pragma once
#include "Tarvek/Err.h"

class BaseRailing;

// Lays the sketch of a registered railing along its railing path. A curve element stays as long as its curve of the
// stairs does, and is left alone when it lies right. 7 when any stayed, and when the sketch cannot follow now.
Err followStairsPath(BaseRailing& railing);

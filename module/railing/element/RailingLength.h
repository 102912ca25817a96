#pragma once

class BaseRailing;

// Of an older railing on a stairs or ramp: each curve of its path with the rise that the host gives it, in feet. 0 when
// it cannot be measured.
double computeRailingLengthAlongStairs(const BaseRailing& railing);

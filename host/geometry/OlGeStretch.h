#pragma once

struct OlGeMatrix3d;

// How many times as long as before a length can become under a matrix. Exactly 1 where that only moves, turns and
// mirrors.
double OlGeMostStretch(const OlGeMatrix3d& matrix);

// Whether all lengths become as many times as long.
bool OlGeStretchesEvenly(const OlGeMatrix3d& matrix);

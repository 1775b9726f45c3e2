#pragma once

#include "app/mesh/ScanBody.h"

// Makes scans for the samples, in place of a machine.

// A casting of that body, measured with points about so far apart: closed, with sharp edges, and warped by up to
// `warp`. Each triangle has the colour of its deviation from the body.
Scan ScanCasting(const MIxBODY& body, double pitch, double warp);

// From blue at -1, where material is missing, over green to red at 1.
GRxColor DeviationColor(double share);

// A rectangle of sheet, bulged towards +z, with one corner at the origin and so many squares along each side; a picture
// covers it once.
Scan ScanSheet(double width, double depth, double bulge, std::uint32_t steps);

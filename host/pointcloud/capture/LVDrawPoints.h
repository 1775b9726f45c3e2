#pragma once

#include <cstdint>

class GRxDrawTarget;
class GRxPointCloudDrawParameters;

// Draws what a query has loaded, and answers how many points that were: of each cell in view a share by its size on the
// screen, within the cloud's budget. What was missing the query's thread reads, and tells its observer. A device
// without a window cannot be drawn again, so it gets all its points at once.
std::uint32_t LVDrawPoints(GRxDrawTarget& target, GRxPointCloudDrawParameters& parameters);

/*
 * Holds two settings for the whole process, both 0 at first; setters store the number as given and
 * getters return the latest.
 */
#include "host/graphics/values/GRxDriverSettings.h"

namespace {

std::int32_t g_qvrSupport = 0;
std::int32_t g_optimizationLevel = 0;

}  // namespace

std::int32_t GetQVRSupport() { return g_qvrSupport; }
void SetQVRSupport(std::int32_t support) { g_qvrSupport = support; }

std::int32_t GRxDriverSettings::GetUserOptimizationLevel() { return g_optimizationLevel; }
void GRxDriverSettings::SetUserOptimizationLevel(std::int32_t level) { g_optimizationLevel = level; }

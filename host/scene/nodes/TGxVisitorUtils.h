#pragma once

#include "host/runtime/RSeRef.h"

#include <functional>

class TGxBoundsVisitor;
class TGxInstanceNode;
class TGxScenePath;
class TGxVisitor;

// Visits of single occurrences.
class TGxVisitorUtils {
 public:
  // Adds the box of the occurrence, with all below it.
  static void VisitUsingOccTree(TGxBoundsVisitor& visitor, const TGxScenePath& occurrence);

  // Has the occurrence of an instance drawn from retained graphics. False when there are none; the visitor's state
  // Retained tells whether they were drawn. Groups below count as not visited again.
  static bool RetainedModeVisit(const TGxScenePath& occurrence, RSeRef<TGxInstanceNode> instance, TGxVisitor* visitor);

  // Who keeps retained graphics; empty without.
  using RetainedRenderer = std::function<bool(const TGxScenePath&, RSeRef<TGxInstanceNode>, TGxVisitor*)>;
  static RetainedRenderer s_retainedRenderer;
};

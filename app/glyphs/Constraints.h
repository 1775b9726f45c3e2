#pragma once

#include "app/assembly/Assembly.h"
#include "app/glyphs/ConstraintModel.h"
#include "modelnodes/glyphs/AMxConstraintNode.h"

// Ties two of the assembly's own instances, and shows a glyph at the first end. Null unless they are two of its own,
// and when an observer deletes the constraint at once.
ConstraintModel* Constrain(const Assembly& assembly, ConstraintModel::EKind kind, const ConstraintModel::End& first,
                           const ConstraintModel::End& second, double gap = 0);
ConstraintModel::End EndAt(const Assembly& assembly, std::uint32_t instance, const Grip& grip);

ConstraintModel* ConstraintOf(const TGxScenePath& picked);  // null when that is no glyph of one

// No glyph of a constraint is stored. Their group makes those that are missing when a view comes by, and lines up those
// that stand on one face.
class ConstraintGlyphs : public AMxConstraintGroupNode {
  RSE_CLASS(ConstraintGlyphs)
 public:
  ConstraintGlyphs() = default;
  explicit ConstraintGlyphs(const RSeStream* stream) : AMxConstraintGroupNode(stream) {}
  ~ConstraintGlyphs() override { RemoveAllChildren(); }  // they lie outside the document

  void ArrangeSoon();  // a constraint has come or gone
  void PreCompile(TGxCompileContext*) override;

 private:
  void AddMissing(const AssemblyModel& model);
  void LineUp();

  bool m_isArranged = false;
};

/*
 * Builds the path to the edited component: the active document's root, then any valid in-place
 * path. A static flag, set while an EditTargetSetAside lives, stops it at the root.
 */
#include "app/model/EditTarget.h"

#include "framework/attributes/NodeAttributes.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

static bool s_isSetAside = false;

EditTargetSetAside::EditTargetSetAside() : m_setAside(s_isSetAside, true) {}

bool FindEditTarget(TGxScenePath& path) {
  const FWxSceneDoc* active = SVxDocUtil::GetActiveDocument();
  const TGxGroupNode* root = active ? active->SceneRoot().GetTarget() : nullptr;
  if (!root) return false;
  // Cleared only once a root is found, so that a failed call leaves the caller's path alone.
  path.Clear();
  path.Push(root);
  if (s_isSetAside) return true;
  const SmartPtr<TGxEditTargetAttr> inPlace = FindAttr<TGxEditTargetAttr>(*root);
  if (inPlace && inPlace->GetOccurrencePath()->IsValid()) path.Append(*inPlace->GetOccurrencePath());
  return true;
}

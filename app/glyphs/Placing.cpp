/*
 * Shows a component in an assembly as a transient instance that follows the cursor. The
 * constructor opens the document and hangs the preview below the assembly's node, MoveTo changes
 * its matrix, and Drop reads that matrix back to place a loose instance there. The preview stays
 * after a drop, and goes with the object.
 */
#include "app/glyphs/Placing.h"

#include "app/assembly/Workspace.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/runtime/RSeNotifier.h"
#include "modelnodes/assembly/AMxTransientInstanceNode.h"

Placing::Placing(const Assembly& assembly, const WString& document, const OlGeMatrix3d& place)
    : m_root(&assembly.Node()), m_document(document) {
  constexpr float c_opacity = 0.45f;
  constexpr std::int32_t c_aboveTheParts = 2;
  Workspace* workspace = Workspace::Of(assembly.Model());
  // Each early return leaves m_preview empty. IsPossible is then false, MoveTo does nothing and
  // Drop returns 0.
  if (!workspace || !workspace->MayPlace(document, assembly.Model()) || !workspace->Open(document)) return;
  const std::unique_ptr<ComponentFile> file(RSe::New<ComponentFile>(RSe::Unsaved(&assembly.Model()), document));
  TGxSceneNode* component = file->Node().GetTarget();
  if (!component) return;

  const RSeFailuresDropped dropped;
  auto* preview = RSe::New<AMxTransientInstanceNode>(RSe::TransientSegment(), component);
  preview->SetMatrix(place);
  PushAttr<KWxBodyTransparencyAttr>(*preview, c_aboveTheParts, c_opacity);
  PushAttr<TGxSceneSelectabilityAttr>(*preview, false)->SetPriority(c_aboveTheParts);
  m_root->AddChild(m_preview = preview);
}

Placing::~Placing() {
  // The preview may already be gone, for instance together with the assembly.
  if (m_preview.HasTarget()) m_preview->Destroy(false);
}

bool Placing::IsPossible() const { return m_root.HasTarget() && m_preview.HasTarget(); }

void Placing::MoveTo(const OlGeMatrix3d& place) {
  if (!IsPossible()) return;
  m_preview->SetMatrix(place);
  m_preview->NotifyChanges(TGxSceneNode::Transform);
}

std::uint32_t Placing::Drop() {
  return IsPossible() ? Assembly(*m_root.GetTarget()).PlaceLoose(m_document, m_preview->Matrix(nullptr)) : 0;
}

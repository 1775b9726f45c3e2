/*
 * Describes the node being drawn to a draw target, by a name and by one interface that suits the
 * node's type. The constructor tries the node against each kind, and a context that does not fit
 * is left without a node, which is how GetInterface chooses. The answers fail alike: E_POINTER for
 * a null result pointer, E_FAIL without a node. The contexts lie inside this object, so an
 * interface must not be used after it is gone.
 */
#include "annotations/sheet/DLxLogicalContext.h"

#include "annotations/sheet/DLxSectionViewCutterNode.h"
#include "annotations/sheet/DLxViewNode.h"
#include "annotations/sheet/StructureNodes.h"
#include "host/framework/services/IFxDrawing.h"
#include "host/runtime/RSeMetaType.h"

DLxLogicalContext::DLxLogicalContext(DLxAnnotationInstanceNode* node)
    : m_node(node),
      m_view(RSe::Cast<DLxViewNode>(node)),
      m_annotation(node),
      m_cutter(RSe::Cast<DLxSectionViewCutterNode>(node)),
      m_callout(RSe::Cast<DLxDetailViewCalloutNode>(node)),
      m_partList(RSe::Cast<DLxPartListNode>(node)) {}

WString DLxLogicalContext::GetName() {
  if (m_view.HasNode()) return dynamic_cast<HiddenLineView&>(*m_node).GetBrowserViewName();
  // Reached by a view node that is no HiddenLineView, since m_view then has no node.
  if (RSe::Cast<DLxViewNode>(m_node)) return u"View";
  if (RSe::Cast<DLxDraftViewNode>(m_node)) return u"DraftView";
  if (RSe::Cast<DLxCrossHatchNode>(m_node)) return u"Hatch";
  if (RSe::Cast<DLxDrawBorderNode>(m_node)) return u"Border";
  if (RSe::Cast<DLxTitleBlockNode>(m_node)) return u"Title";
  if (RSe::Cast<DLxSketchNode>(m_node)) return u"Sketch";
  return u"Annotation";
}

IUnknown* DLxLogicalContext::GetInterface() {
  // m_annotation takes any node, so it must come last or it would hide the others. For a section
  // cutter, m_view has no node and m_cutter is returned.
  return FirstWithNode(m_view, m_cutter, m_callout, m_partList, m_annotation);
}

// --- Views -----------------------------------------------------------------------------------------------------------

DLxLogicalContext::DrawingViewContext::DrawingViewContext(DLxViewNode* view)
    : ContextInterface(dynamic_cast<HiddenLineView*>(view)), m_view(view) {}

HRESULT DLxLogicalContext::DrawingViewContext::GetBrowserName(BSTR* name) {
  // The string passes to the caller, who frees it with SysFreeString.
  return Answer(name, [](HiddenLineView& view) { return SysAllocString(view.GetBrowserViewName().c_str()); });
}

HRESULT DLxLogicalContext::DrawingViewContext::GetUniqueName(BSTR* name) {
  const std::uint64_t address = reinterpret_cast<std::uintptr_t>(m_view);
  // The product wraps at 64 bits; shift and mask leave 0 to 32767, and the remainder below gives 0
  // to 65534. The number follows from the address alone, so it holds while the node lives but can
  // differ in another run.
  const std::uint64_t scrambled = (address * 0xFFFFFFFFC1C64E6D + 12345) >> 16 & 0x7FFF;
  const WString number = Format(u"%u", static_cast<std::uint32_t>((scrambled + address) % 65535));
  return Answer(name,
                [&](HiddenLineView& view) { return SysAllocString((view.GetBrowserViewName() + number).c_str()); });
}

bool DLxLogicalContext::DrawingViewContext::Fetch() {
  auto& [first, second, third, fourth, fifth] = m_values;
  // Once read, the values are kept for the life of this context; a failed attempt is repeated at
  // the next call.
  if (!m_isFetched && m_node) m_isFetched = m_node->GetViewInfo(first, second, third, fourth, fifth);
  return m_isFetched;
}

HRESULT DLxLogicalContext::DrawingViewContext::Value(std::size_t number, double* value) {
  // A null pointer skips the fetch, so that Answer reports E_POINTER and not E_FAIL.
  if (value && !Fetch()) return E_FAIL;
  // Numbers start at 1: Value(5) reads m_values[4], the value that GetViewScale takes as the
  // scale.
  return Answer(value, [&](HiddenLineView&) { return m_values[number - 1]; });
}

HRESULT DLxLogicalContext::DrawingViewContext::GetViewInstance(RSeRef<DLxViewInstance>* view) {
  // The instance is not one of the fetched values, yet it is given only for a view whose info can
  // be read.
  if (view && !Fetch()) return E_FAIL;
  return Answer(view, [&](HiddenLineView&) { return m_view->Logical(); });
}

// --- Annotations -----------------------------------------------------------------------------------------------------

HRESULT DLxLogicalContext::AnnotationInstanceLogicalContext::GetText1(BSTR* text) {
  return Answer(text, [](DLxAnnotationInstanceNode&) { return SysAllocString(u"a"); });
}

HRESULT DLxLogicalContext::AnnotationInstanceLogicalContext::GetText2(BSTR* text) {
  return Answer(text, [](DLxAnnotationInstanceNode&) { return SysAllocString(u"aA"); });
}

HRESULT DLxLogicalContext::AnnotationInstanceLogicalContext::GetViewScale(double* scale) {
  if (!scale) return E_POINTER;
  if (!m_node || !m_node->Logical().HasTarget()) return E_FAIL;
  auto* plotting = RSe::StaticService<IFxPlotUtil>();
  RSeRef<TGxSceneNode> view;
  if (!plotting || !plotting->GetViewNode(m_node->Logical(), view)) return E_FAIL;

  if (auto* ofModel = dynamic_cast<HiddenLineView*>(view.GetTarget())) {
    double others[4] = {};
    // Only the fifth value is wanted, and it is written straight to the caller; the other four are
    // dropped.
    return ofModel->GetViewInfo(others[0], others[1], others[2], others[3], *scale) ? S_OK : E_FAIL;
  }
  // A draft view gives its scale directly. A node of neither kind ends in E_FAIL with the scale
  // untouched.
  auto* draft = RSe::Cast<DLxDraftViewNode>(view.GetTarget());
  if (draft) *scale = draft->GetViewScale();
  return draft ? S_OK : E_FAIL;
}

static RSeRef<DLxAnnotationInstance> InstanceOf(const DLxAnnotationInstanceNode& node) { return node.Logical(); }

HRESULT DLxLogicalContext::SectionViewCutterLogicalContext::GetInstance(RSeRef<DLxAnnotationInstance>* cutter) {
  return Answer(cutter, InstanceOf);
}

HRESULT DLxLogicalContext::PartListLogicalContext::GetInstance(RSeRef<DLxAnnotationInstance>* table) {
  return Answer(table, InstanceOf);
}

HRESULT DLxLogicalContext::DetailViewCalloutContext::GetInstance(RSeRef<DLxDetailViewCallout>* callout) {
  return Answer(callout, [](DLxDetailViewCalloutNode& node) { return node.Logical(); });
}

HRESULT DLxLogicalContext::DetailViewCalloutContext::GetParentScale(double* scale) {
  return Answer(scale, [](DLxDetailViewCalloutNode& node) { return node.GetParentScale(); });
}

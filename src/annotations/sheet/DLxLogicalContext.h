/*
 * Lets whoever receives a drawing event ask which node is being drawn, and get an interface that
 * fits the kind of node. One context holds the node and, as plain members, an interface object for
 * each kind it can describe; GetInterface picks among them. As they are members, an interface
 * taken from here must not be used after the context has gone.
 */
#pragma once

#include "annotations/sheet/ContextInterface.h"
#include "annotations/sheet/SheetInterfaces.h"

#include <array>

class DLxAnnotationInstanceNode;
class DLxDetailViewCalloutNode;
class DLxPartListNode;
class DLxSectionViewCutterNode;
class DLxViewNode;
class HiddenLineView;

// Tells which node of a drawing's structure is being drawn. Lives on the stack for that draw.
class DLxLogicalContext : public GRxLogicalContext {
 public:
  explicit DLxLogicalContext(DLxAnnotationInstanceNode* node);

  WString GetName() override;
  IUnknown* GetInterface() override;  // the most special one; never null

 private:
  class DrawingViewContext final : public ContextInterface<_IRxDrawingViewLogicalContext, HiddenLineView> {
   public:
    explicit DrawingViewContext(DLxViewNode* view);

    HRESULT GetBrowserName(BSTR* name) override;
    HRESULT GetUniqueName(BSTR* name) override;
    // The getters differ only in the number they pass. Their order here doesn't matter, since the
    // base interface fixes the order of its virtual methods.
    HRESULT GetViewValue5(double* value) override { return Value(5, value); }
    HRESULT GetViewValue1(double* value) override { return Value(1, value); }
    HRESULT GetViewValue2(double* value) override { return Value(2, value); }
    HRESULT GetViewValue4(double* value) override { return Value(4, value); }
    HRESULT GetViewValue3(double* value) override { return Value(3, value); }
    HRESULT GetViewInstance(RSeRef<DLxViewInstance>* view) override;

   private:
    bool Fetch();
    // Numbers run from 1 to 5, but m_values is indexed from 0 to 4, so number 5 used directly as
    // an index would be past the end.
    HRESULT Value(std::size_t number, double* value);

    DLxViewNode* m_view;
    // Until this is true, the zeros in m_values are only initial values and not an answer.
    bool m_isFetched = false;
    std::array<double, 5> m_values{};
  };

  class AnnotationInstanceLogicalContext final
      : public ContextInterface<_IRxAnnotationInstanceLogicalContext, DLxAnnotationInstanceNode> {
   public:
    using ContextInterface::ContextInterface;
    HRESULT GetText1(BSTR* text) override;
    HRESULT GetText2(BSTR* text) override;
    HRESULT GetViewScale(double* scale) override;
  };

  class SectionViewCutterLogicalContext final
      : public ContextInterface<_IRxSectionViewCutterLogicalContext, DLxSectionViewCutterNode> {
   public:
    using ContextInterface::ContextInterface;
    HRESULT GetInstance(RSeRef<DLxAnnotationInstance>* cutter) override;
  };

  class DetailViewCalloutContext final
      : public ContextInterface<_IRxDetailViewCalloutLogicalContext, DLxDetailViewCalloutNode> {
   public:
    using ContextInterface::ContextInterface;
    HRESULT GetInstance(RSeRef<DLxDetailViewCallout>* callout) override;
    HRESULT GetParentScale(double* scale) override;
  };

  class PartListLogicalContext final : public ContextInterface<_IRxPartListLogicalContext, DLxPartListNode> {
   public:
    using ContextInterface::ContextInterface;
    HRESULT GetInstance(RSeRef<DLxAnnotationInstance>* table) override;
  };

  // Members are initialised in the order of declaration, so the node is set before the contexts.
  DLxAnnotationInstanceNode* m_node;
  DrawingViewContext m_view;
  AnnotationInstanceLogicalContext m_annotation;
  SectionViewCutterLogicalContext m_cutter;
  DetailViewCalloutContext m_callout;
  PartListLogicalContext m_partList;
};

/*
 * Defines the feature bits that all contexts share, and creates and destroys the capper where its
 * type is complete.
 */
#include "host/scene/nodes/TGxRealizationContext.h"

#include "host/scene/nodes/TGxCapperContext.h"

std::uint32_t TGxRealizationContext::s_features = 0;

TGxRealizationContext::TGxRealizationContext(TGxRenderContext* renderContext)
    : m_renderContext(renderContext), m_capper(std::make_unique<TGxCapperContext>()) {}

TGxRealizationContext::~TGxRealizationContext() = default;

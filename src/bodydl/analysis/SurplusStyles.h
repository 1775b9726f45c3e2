#pragma once

class FWxStyle;

// Old documents hold analysis styles and setups that nothing uses. Of those that are queued here while the document is
// restored, a style survives if there is a setup of its name, and a setup if there is such a style.
void QueueAsPossiblySurplus(FWxStyle* style);

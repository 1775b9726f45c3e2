#pragma once

class FWxStyle;

// Old documents hold analysis styles and setups that nothing uses. Of those that are queued here while the document is
// restored, only styles and setups of one name survive.
void QueueAsPossiblySurplus(FWxStyle* style);

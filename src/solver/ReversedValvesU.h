// Finds flow valves that were drawn the wrong way, once everything has come to rest, and warns at
// each of them.
#pragma once

class TIdleLinks;

void WarnOfReversedValves(const TIdleLinks& idle);

// The "…" buttons of the input editor: what each row's button does for the selected elements.
#pragma once

class TDocument;
class TRVMain;
struct TRVInputRow;

// True when the row holds a new value, which the caller then writes into all selected elements, as
// WriteInputRow does. What changes more than this one input is written here, as one undo step of
// the document, and the answer is false: the input editor reads everything anew by itself.
bool EditRowWithDialog(TRVMain& main, TDocument& document, TRVInputRow& row);

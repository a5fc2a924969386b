// What a property row holds, how it is edited and where it may be shown. The codes are stored in
// environment sets.
#pragma once

#include <QString>

enum class TUnitSystem : quint8 { SI, US };

enum class TRVRowDataType : quint8 {
  dtNull,
  dtString,
  dtFloat,
  dtInteger,
  dtBoolean,
  dtCurrency,
  dtPickListValue,  // the id of a pick-list entry
  dtStrings,        // several lines of text
  dtCompoundString  // a set of entries, each an id with a text
};
using enum TRVRowDataType;

enum class TRVInputEditorType : quint8 {
  etText,
  etInteger,
  etFloat,
  etBoolean,
  etEditList,  // a list that also accepts typed text
  etPickList,
  etUnitList,
  etFluidDialog,
  etModelDialog,
  etColorDialog,
  etFontDialog,
  etDialog,
  etTextDialog,
  etInformation  // shown only
};
using enum TRVInputEditorType;

// Whether a row may appear somewhere at all, and whether the user wants it there.
enum TRowFlag : quint16 {
  rfVisible = 1 << 0,
  rfAvailableInFlyBy = 1 << 1,
  rfIsInput = 1 << 2,
  rfAvailable = 1 << 3,
  rfAvailableInPrint = 1 << 4,
  rfAvailableInExport = 1 << 5,
  rfAvailableInResultsList = 1 << 6,
  rfVisibleInFlyBy = 1 << 7,
  rfVisibleInPrint = 1 << 8,
  rfVisibleInExport = 1 << 9,
  rfVisibleInResultsList = 1 << 10,
  rfAll = (1 << 11) - 1
};

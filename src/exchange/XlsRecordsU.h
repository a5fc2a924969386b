// The older form of workbooks is a row of records: number, length, content.
#pragma once

#include <QtGlobal>

enum TXlsRecord : quint16 {
  rFormula = 0x0006,
  rEof = 0x000A,
  rFont = 0x0031,
  rContinue = 0x003C,
  rWindow1 = 0x003D,
  rCodePage = 0x0042,
  rDefaultWidth = 0x0055,
  rColumns = 0x007D,
  rBoundSheet = 0x0085,
  rPalette = 0x0092,
  rMulRk = 0x00BD,
  rMulBlank = 0x00BE,
  rXf = 0x00E0,
  rMerged = 0x00E5,
  rSst = 0x00FC,
  rLabelSst = 0x00FD,
  rDimensions = 0x0200,
  rBlank = 0x0201,
  rNumber = 0x0203,
  rLabel = 0x0204,
  rBoolErr = 0x0205,
  rString = 0x0207,
  rRow = 0x0208,
  rWindow2 = 0x023E,
  rRk = 0x027E,
  rStyle = 0x0293,
  rFormat = 0x041E,
  rBof = 0x0809
};

// What the File menu does, for whoever else opens and saves: the command line, files dropped on the
// window, lists of examples. All of it tells the user what went wrong.
#pragma once

#include <QPoint>
#include <QString>
#include <functional>
#include <vector>

#include "platform/ErrorU.h"

class TDocument;
class TRVMain;

// In a window of its own, or the one that it has. False when the user gave no password, or it
// failed. When nobody watches, no window waits for the user: parts of component files become what
// was chosen before, and protected files are an error.
bool OpenFile(TRVMain& main, const QString& fileName, bool isWatched = true);
// Under its own name, if it has one that it may keep. False when it was not saved.
bool SaveFile(TRVMain& main, TDocument& document);
bool SaveFileAs(TRVMain& main, TDocument& document);
// With a way of saving that returns what went wrong beside the file.
bool SaveFileBy(TRVMain& main, TDocument& document,
                const std::function<std::vector<TError>()>& save);
// The next click on the flowsheet places what the template holds.
void InsertTemplate(TRVMain& main, const QString& fileName);
// Networks are opened; templates, texts, pictures and workbooks go to the place on the flowsheet
// where they were dropped. Files of no use there are left alone.
void DropFile(TRVMain& main, const QString& fileName, QPoint onScreen);

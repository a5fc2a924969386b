// The station models of the archive: one of them, or an older revision of it, is opened, or the
// open file becomes a new one.
#pragma once

#include <QString>
#include <functional>

#include "document/KestrelU.h"

class QWidget;

// Returns the file to open; "" when none was chosen. `name` is proposed for the open file; "" when
// there is none to add. `add` is false when the user was told why it failed.
QString ShowKestrelForm(TKestrel& archive, const QString& name,
                        const std::function<bool(const TStationModel&)>& add, QWidget* parent);

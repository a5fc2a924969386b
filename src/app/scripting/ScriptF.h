// The editor for short scripts that belong to an element or a study.
#pragma once

#include <QString>
#include <optional>

class TPanelHost;

// The new text; nothing when the user cancelled.
std::optional<QString> EditScript(const QString& text, TPanelHost& host);

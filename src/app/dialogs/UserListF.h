// Lists that the user keeps in order: external tools and mail recipients. Both dialogs are one,
// over the texts of each item.
#pragma once

#include <QStringList>
#include <functional>
#include <optional>
#include <vector>

#include "program/UserListsU.h"

class QWidget;

std::optional<std::vector<TTool>> ConfigureTools(const std::vector<TTool>& tools, QWidget* parent);
std::optional<std::vector<TEMail>> CustomizeRecipients(const std::vector<TEMail>& recipients,
                                                       QWidget* parent);

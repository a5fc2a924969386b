// "To Do List": what is left to do in a project, kept in its network file.
#pragma once

#include <optional>

#include "network/ToDoU.h"

class QWidget;

std::optional<TToDoList> ShowToDoListForm(const TToDoList& list, QWidget* parent);

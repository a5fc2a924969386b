// Passwords are kept as salted, deliberately slow hashes, from which nobody can read them back.
// Case does not count.
#pragma once

#include <QString>

QString HashPassword(const QString& password);
// False for a hash that is damaged or empty.
bool PasswordMatches(const QString& password, const QString& hash);

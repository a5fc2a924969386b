// Small files from the web, without holding up the program.
#pragma once

#include <QByteArray>
#include <functional>
#include <optional>

class QUrl;

// Returns at once, and calls `done` later: without a value when the address cannot be reached or
// does not answer within ten seconds, or sends more than `largest` bytes.
void Download(const QUrl& address, qint64 largest,
              std::function<void(const std::optional<QByteArray>& content)> done);

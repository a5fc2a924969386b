#include "foundation/PasswordHashU.h"

#include <QPasswordDigestor>
#include <QRandomGenerator>
#include <QStringList>
#include <array>

namespace {

constexpr int Iterations = 100'000;
constexpr int MaxIterations = 10'000'000;  // a damaged file must not stop the program for hours
constexpr int KeySize = 32;

QByteArray Derive(const QString& password, const QByteArray& salt, int iterations) {
  return QPasswordDigestor::deriveKeyPbkdf2(
      QCryptographicHash::Sha256,
      password.normalized(QString::NormalizationForm_KC).toCaseFolded().toUtf8(), salt, iterations,
      KeySize);
}

}  // namespace

QString HashPassword(const QString& password) {
  std::array<quint32, 4> random;
  QRandomGenerator::system()->fillRange(random.data(), random.size());
  const QByteArray salt(reinterpret_cast<const char*>(random.data()), sizeof random);
  return QStringLiteral("pbkdf2-sha256$%1$%2$%3")
      .arg(QString::number(Iterations), QString::fromLatin1(salt.toBase64()),
           QString::fromLatin1(Derive(password, salt, Iterations).toBase64()));
}

bool PasswordMatches(const QString& password, const QString& hash) {
  const QStringList parts = hash.split(u'$');
  if (parts.size() != 4 || parts[0] != u"pbkdf2-sha256") return false;
  const int iterations = parts[1].toInt();
  const QByteArray salt = QByteArray::fromBase64(parts[2].toLatin1());
  const QByteArray key = QByteArray::fromBase64(parts[3].toLatin1());
  if (iterations < 1 || iterations > MaxIterations || key.size() != KeySize) return false;
  return Derive(password, salt, iterations) == key;
}

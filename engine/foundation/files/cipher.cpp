#include "engine/foundation/files/cipher.h"

#include "engine/foundation/files/app_data.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QFile>
#include <QRandomGenerator>
#include <algorithm>

namespace
{

constexpr int DIGEST_SIZE = 20;
constexpr int SALT_SIZE = 13;
constexpr qint8 MARKER = -62;

QByteArray sha1(const QByteArray &data)
{
    return QCryptographicHash::hash(data, QCryptographicHash::Sha1);
}

QByteArray salt_setting()
{
    QFile file(datadir_app_data_path() + "/cipher_salt");
    const QByteArray salt = file.open(QIODevice::ReadOnly) ? file.read(100).trimmed() : QByteArray();
    return salt.size() == SALT_SIZE ? salt : cipher_default_salt;
}

} // namespace

const QByteArray cipher_default_salt("q7Vd-2mWz_9Ke");

const QByteArray &cipher_salt()
{
    static const QByteArray salt = salt_setting();
    return salt;
}

QByteArray cipher_random_nonce()
{
    QRandomGenerator *random = QRandomGenerator::system();
    QByteArray nonce(31 + int(random->bounded(32)), 0);
    for (char &byte : nonce)
        byte = char(random->generate());
    return nonce;
}

QByteArray cipher_keystream_xor(QByteArray &key, const QByteArray &data, const QByteArray &salt)
{
    key += salt;
    QByteArray result = data;
    int place = 0;
    for (int start = 0; start < data.size(); start += DIGEST_SIZE) {
        const QByteArray digest = sha1(key);
        key.replace(place, DIGEST_SIZE, digest);
        place = place + 1 > key.size() - DIGEST_SIZE ? 0 : place + 1;
        const int count = std::min(DIGEST_SIZE, data.size() - start);
        for (int i = 0; i < count; ++i)
            result[start + i] = char(data[start + i] ^ digest[i]);
    }
    return result;
}

QByteArray cipher_encrypt(const QByteArray &nonce, const QByteArray &data, const QByteArray &salt)
{
    const QByteArray stored = nonce.size() <= DIGEST_SIZE ? nonce + sha1(nonce) : nonce;
    QByteArray key = stored;
    QByteArray container;
    QDataStream stream(&container, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_4_6); // 12
    stream << MARKER << stored << cipher_keystream_xor(key, data, salt);
    return container;
}

QByteArray cipher_encrypt_with_nonce(const QByteArray &data, const QByteArray &salt)
{
    return cipher_encrypt(cipher_random_nonce(), data, salt);
}

QByteArray cipher_decrypt(const QByteArray &container, const QByteArray &salt)
{
    QDataStream stream(container);
    stream.setVersion(QDataStream::Qt_4_6);
    qint8 marker;
    QByteArray key, data;
    stream >> marker >> key >> data;
    // A digest is written into the key, so nonce and salt must be as long as one.
    if (key.size() + salt.size() < DIGEST_SIZE)
        return {};
    return cipher_keystream_xor(key, data, salt);
}

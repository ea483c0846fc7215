#include "engine/showfile/safe/secrets.h"

#include <QFile>
#include <QMap>
#include <QVector>
#include <algorithm>
#include <cstring>
#include <sys/stat.h>

#include "engine/dmxnet/artnet/chauvet_nodes.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"
#include "engine/services/devices/lyntec_panels.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"

namespace
{

// Secrets by name. The file has a line "name=value" for each, with the value percent-encoded. Blanks around
// either, and line ends of other systems, come from a user's editor and are dropped.
using StoredSecrets = QMap<QByteArray, QByteArray>;

// A password, key or address: its name in the file and its variable in memory.
struct Secret {
    QByteArray name;
    char *place;
    size_t size;
    bool is_text = true;

    QByteArray value() const
    {
        if (is_text)
            return QByteArray(place, int(strnlen(place, size)));
        const bool set = std::any_of(place, place + size, [](char byte) { return byte; });
        return set ? QByteArray(place, int(size)) : QByteArray();
    }

    bool fits(const QByteArray &value) const { return size_t(value.size()) <= (is_text ? size - 1 : size); }

    // Sets the variable, or empties it when the value is too long: half of a password or address is useless.
    void set(const QByteArray &value) const
    {
        memset(place, 0, size);
        if (fits(value))
            memcpy(place, value.constData(), size_t(value.size()));
        else
            log_printf(LEVEL_ERROR, "%s: %s is too long", qUtf8Printable(secrets_path()), name.constData());
    }
};

const QByteArray panel_prefix = "panel_";
constexpr mode_t owner_only = 0600;

QVector<Secret> all_secrets()
{
    QVector<Secret> secrets = {
        {"wireless_key", option_wireless_key, sizeof option_wireless_key},
        {"session_login_key", reinterpret_cast<char *>(console_setup.session_login_key),
         sizeof console_setup.session_login_key, false},
        {"node_user", chauvet_user, sizeof chauvet_user},
        {"node_password", chauvet_password, sizeof chauvet_password},
        {"node_address", chauvet_password_addresses, sizeof chauvet_password_addresses},
    };
    // The secrets of a panel are named by its address, so its place in the table doesn't matter.
    for (LyntecPanel &panel : lyntec_panels) {
        if (!panel.address)
            continue;
        const QByteArray name = panel_prefix + QByteArray::number(panel.address, 16);
        secrets += {name + "_user", panel.user, sizeof panel.user};
        secrets += {name + "_password", panel.password, sizeof panel.password};
    }
    return secrets;
}

// False when there is a file that can't be read.
bool read_secrets(StoredSecrets &stored)
{
    QFile file(secrets_path());
    if (!file.exists())
        return true;
    if (!file.open(QIODevice::ReadOnly))
        return false;
    // The user may have made the file with an editor, which sets other rights.
    fchmod(file.handle(), owner_only);
    for (const QByteArray &line : file.readAll().split('\n')) {
        const int end = line.indexOf('=');
        if (end > 0)
            stored[line.left(end).trimmed()] = QByteArray::fromPercentEncoding(line.mid(end + 1).trimmed());
    }
    return file.error() == QFileDevice::NoError;
}

bool write_secrets(const StoredSecrets &secrets)
{
    ReplaceFile file(secrets_path());
    if (!file.stream() || fchmod(fileno(file.stream()), owner_only))
        return false;
    for (auto secret = secrets.begin(); secret != secrets.end(); ++secret)
        fprintf(file.stream(), "%s=%s\n", secret.key().constData(),
                secret.value().toPercentEncoding().constData());
    return file.finish();
}

int failed(const char *what)
{
    log_printf(LEVEL_ERROR, "The passwords of the set-up can't be %s", what);
    return 0;
}

// True when the file was read. Before that, an empty variable doesn't mean that the user removed a secret.
bool loaded;

} // namespace

QString secrets_path()
{
    return datadir_file_path("secrets.dat");
}

void secrets_load()
{
    StoredSecrets stored;
    loaded = read_secrets(stored);
    if (!loaded)
        failed("read");
    for (const Secret &secret : all_secrets())
        if (secret.value().isEmpty())
            secret.set(stored.value(secret.name));
}

int secrets_save()
{
    if (!loaded)
        secrets_load();
    StoredSecrets stored;
    if (!loaded || !read_secrets(stored))
        return failed("read");

    // Secrets of other panels stay in the file: another show may bring these panels back.
    StoredSecrets secrets = stored;
    for (const Secret &secret : all_secrets())
        if (secret.fits(stored.value(secret.name)))
            secrets.remove(secret.name);
    for (const Secret &secret : all_secrets())
        if (!secret.value().isEmpty())
            secrets.insert(secret.name, secret.value());
    return secrets == stored || write_secrets(secrets) ? 1 : failed("stored");
}

void secrets_forget()
{
    loaded = false;
}

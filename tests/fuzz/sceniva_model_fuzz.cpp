#include "sceniva/scene/models/model_file.h"
#include "tests/fuzz/import_target.h"

// An input holds the length of its header, the header, and what follows. The header is enciphered only here,
// so that its counts can be changed.
static QByteArray model_file(const QByteArray &input)
{
    const int header_length = input.isEmpty() ? 0 : uint8_t(input[0]);
    QByteArray file("\x1C\x09\x61\x1F\x01\x01"); // signature, version and flags
    QDataStream stream(&file, QIODevice::Append);
    stream << cipher_encrypt_with_nonce(input.mid(1, header_length));
    return file + input.mid(1 + header_length);
}

// The renderer trusts a model: no index of one that is accepted may point past its vertices.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArray file = model_file(QByteArray(reinterpret_cast<const char *>(data), int(size)));
    const auto *bytes = reinterpret_cast<const uint8_t *>(file.constData());
    return read_bytes(bytes, size_t(file.size()), [](const char *path) {
        const ModelDataPtr model = loadModel(path);
        if (!model)
            return;
        for (const auto *indices : {&model->triangleIndices, &model->edgeIndices})
            for (uint32_t index : *indices)
                if (index >= model->vertices.size())
                    abort();
        for (int projection = 0; projection < 3; ++projection)
            outlinePath(*model, projection).boundingRect();
    });
}

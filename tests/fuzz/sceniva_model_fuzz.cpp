#include "sceniva/scene/models/model_file.h"
#include "tests/fuzz/import_target.h"

// The renderer trusts a model: no index of one that is accepted may point past its vertices.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    return read_bytes(data, size, [](const char *path) {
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

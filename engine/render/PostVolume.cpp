#include "engine/render/PostVolume.h"

#include "engine/math/Matrix.h"
#include "engine/render/RenderWorld.h"

COMPONENT_CLASS(PostVolume) { FIELDS(weight, exposure, hue, saturation, contrast, tint, vignette, haze); }

void PostVolume::OnEnable() { RenderWorld::Current().postVolumes.push_back(this); }
void PostVolume::OnDisable() { std::erase(RenderWorld::Current().postVolumes, this); }

namespace {

// Rotates colours around the axis of greys.
Matrix4 TurnHue(float degrees) {
    float c = Cos(degrees * DegToRad), s = Sin(degrees * DegToRad) * Sqrt(1 / 3.0f), same = (1 - c) / 3;
    Matrix4 m;
    m.columns[0] = {same + c, same + s, same - s, 0};
    m.columns[1] = {same - s, same + c, same + s, 0};
    m.columns[2] = {same + s, same - s, same + c, 0};
    return m;
}

// Away from the grey of the same brightness.
Matrix4 Saturate(float amount) {
    constexpr float Weights[] = {0.2126f, 0.7152f, 0.0722f};
    Matrix4 m;
    for (int i = 0; i < 3; ++i) {
        float grey = Weights[i] * (1 - amount);
        m.columns[i] = {grey, grey, grey, 0};
    }
    m.columns[0].x += amount, m.columns[1].y += amount, m.columns[2].z += amount;
    return m;
}
}

PictureLook PictureLook::Current() {
    PictureLook look;
    Matrix4 colors;
    for (const PostVolume* volume : RenderWorld::Current().postVolumes) {
        float w = Clamp01(volume->weight);
        if (w == 0) continue;
        look.light *= Pow(2, volume->exposure * w);
        look.vignette += volume->vignette * w;
        look.haze = Lerp(look.haze, 1, volume->haze * w);

        look.contrast *= Lerp(1, volume->contrast, w);
        Color tint = Lerp(Color(), volume->tint, w);
        Matrix4 last = Matrix4::Pose({}, {}, {tint.r, tint.g, tint.b});
        colors = last * Saturate(Lerp(1, volume->saturation, w)) * TurnHue(volume->hue * w) * colors;
    }
    Matrix4 rows = colors.Transposed();
    look.red = rows.columns[0], look.green = rows.columns[1], look.blue = rows.columns[2];
    return look;
}

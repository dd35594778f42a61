#include "engine/render/FromAfar.h"

#include "engine/geometry/Mesh.h"
#include "engine/geometry/SimplerMesh.h"
#include "engine/jobs/Job.h"
#include "engine/objects/Time.h"
#include "engine/render/View.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int Levels = 5;
constexpr float FirstError = 0.004f; // each level allows twice the error of the one before
constexpr size_t FewTriangles = 200; // simplifying them gains nothing

struct Level {
    std::shared_ptr<Mesh> mesh; // null: the whole one is simple enough
    Job making;
    bool isAsked = false;
};
struct Simplified {
    const Mesh* owner; // a copied mesh needs its own
    uint32_t version;
    int64_t since; // the frame in which it was first seen
    Level levels[Levels];
};

void Make(Level& level, const Mesh& whole, float error) {
    level.isAsked = true;
    level.making = Job([&level, error, copy = std::make_shared<const Mesh>(whole)] {
        level.mesh = MakeSimpler(*copy, error);
    });
}
}

const std::shared_ptr<Mesh>& SeenFrom(const View& view, const std::shared_ptr<Mesh>& mesh,
                                      const Matrix4& pose, const Bounds& box) {
    if (mesh->indices.size() < 3 * FewTriangles) return mesh;
    float distance = Distance(Max(box.min, Min(box.max, view.position)), view.position);
    float scale = Max(pose.columns[0].Xyz().Length(), pose.columns[1].Xyz().Length());
    float error = 0.5f * view.pixelSize * distance;
    if (error < FirstError * scale) return mesh;

    int64_t frame = Time::FrameNumber();
    auto* simplified = static_cast<Simplified*>(mesh->fromAfar.get());
    if (!simplified || simplified->owner != mesh.get() || simplified->version != mesh->Version()) {
        mesh->fromAfar = std::make_shared<Simplified>(Simplified{mesh.get(), mesh->Version(), frame, {}});
        return mesh;
    }
    Level& level = simplified->levels[std::clamp(std::ilogb(error / (FirstError * scale)), 0, Levels - 1)];
    if (!level.isAsked) {
        constexpr int64_t AWhile = 30; // frames
        static int64_t s_last = -1;    // one per frame, since copying takes time too
        if (frame - simplified->since > AWhile && std::exchange(s_last, frame) != frame)
            Make(level, *mesh, FirstError * float(1 << (&level - simplified->levels)));
        return mesh;
    }
    return level.making.IsDone() && level.mesh ? level.mesh : mesh;
}

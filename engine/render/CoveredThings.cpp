#include "engine/render/CoveredThings.h"

#include "engine/render/DrawList.h"
#include "engine/render/GpuMesh.h"
#include "engine/render/Material.h"
#include "engine/render/Program.h"
#include "engine/render/View.h"

#include <epoxy/gl.h>

#include <utility>

namespace {

const std::shared_ptr<Mesh>& UnitBox() {
    static const auto& box = *new std::shared_ptr<Mesh>([] {
        auto mesh = std::make_shared<Mesh>();
        for (int i = 0; i < 8; ++i)
            mesh->positions.push_back({i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f});
        mesh->indices = {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                         2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5};
        mesh->Changed();
        return mesh;
    }());
    return box;
}

GLuint Query(size_t index) {
    static auto& queries = *new std::vector<GLuint>();
    if (queries.size() <= index) {
        size_t first = queries.size();
        queries.resize(index + 64);
        glGenQueries(GLsizei(queries.size() - first), queries.data() + first);
    }
    return queries[index];
}

// The near plane would then cut holes into the box.
bool IsAtTheEye(const Bounds& box, const View& view) {
    Bounds wide = box;
    wide.Expand(4 * view.nearPlane); // its corners are farther away than its middle
    return wide.Contains(view.position);
}
}

void CoveredThings::Test(const Renderer& renderer, const Bounds& box, bool& isCovered) {
    _things.push_back({&renderer, box, &isCovered});
}

void CoveredThings::AddWhatShows(const View& view, DrawList& list) {
    static const Material& plain = *new Material();
    DrawList boxes(view), late(view, true);
    for (const Thing& thing : _things) {
        Matrix4 pose = Matrix4::Pose(thing.box.Center(), {}, thing.box.Extents());
        boxes.Add(UnitBox(), 0, plain, {&pose, 1});
    }
    boxes.Sort();
    boxes.Upload();
    const MaterialValues* levels[] = {&plain};
    plain.GetShader().GetProgram(Shader::Depth, 0).Use(levels);
    glDepthMask(GL_FALSE);
    for (size_t i = 0; i < _things.size(); ++i) {
        glBeginQuery(GL_ANY_SAMPLES_PASSED, Query(i));
        DrawMesh(*UnitBox(), 0, uint32_t(i), 1);
        glEndQuery(GL_ANY_SAMPLES_PASSED);
    }
    glDepthMask(GL_TRUE);

    for (size_t i = 0; i < _things.size(); ++i) {
        const Thing& thing = _things[i];
        GLuint hasPixels;
        glGetQueryObjectuiv(Query(i), GL_QUERY_RESULT, &hasPixels);
        bool isCovered = !hasPixels && !IsAtTheEye(thing.box, view);
        if (std::exchange(*thing.isCovered, isCovered) && !isCovered)
            late.Add(*thing.renderer), list.Add(*thing.renderer);
    }
    late.Sort();
    late.Upload();
    late.Draw(Shader::Depth, DrawList::OpaqueOnes);
    list.Sort();
    list.Upload();
}

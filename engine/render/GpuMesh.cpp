// A mesh's arrays are stored one after another in one buffer, so that passes that only need positions read
// only those. Arrays that a mesh lacks read as one neutral value for all its vertices.
#include "engine/render/GpuMesh.h"

#include "engine/geometry/Mesh.h"
#include "engine/render/Gpu.h"
#include "engine/render/Program.h"

#include <epoxy/gl.h>

namespace {

enum Attribute : GLuint { Position, Normal, Tangent, VertexColor, Uv, PoseRows = 8, Bones = 12, Weights };
constexpr GLuint PoseBinding = 8, BoneBinding = 9, PoseSize = 64;

struct GpuMesh {
    const Mesh* owner; // a copied mesh needs its own
    uint32_t version;
    GpuName vertices, indices, array;
    bool smallIndices;
};

GLuint PoseBuffer() {
    static const GLuint buffer = [] {
        GLuint name;
        glCreateBuffers(1, &name);
        return name;
    }();
    return buffer;
}

GLuint NeutralValues() {
    static const GLuint buffer = [] {
        const float upAndWhite[] = {0, 1, 0, 1, 1, 1, 1};
        GLuint name;
        glCreateBuffers(1, &name);
        glNamedBufferData(name, sizeof upAndWhite, upAndWhite, GL_STATIC_DRAW);
        return name;
    }();
    return buffer;
}

GpuName MakeBuffer() {
    GLuint name;
    glCreateBuffers(1, &name);
    return GpuName(GpuName::Buffer, name);
}

void Fill(GpuMesh& gpu, const Mesh& mesh) {
    GLuint array;
    glCreateVertexArrays(1, &array);
    gpu.array = GpuName(GpuName::VertexArray, array);
    if (!gpu.vertices) gpu.vertices = MakeBuffer(), gpu.indices = MakeBuffer();

    // Vertices
    size_t size = 0;
    auto place = [&](const auto& values, auto&& use) {
        if (values.size() != mesh.positions.size()) return;
        use(values.data(), sizeof(values[0]), size);
        size += values.size() * sizeof(values[0]);
    };
    auto placeAll = [&](auto&& use) {
        size = 0;
        auto with = [&](GLuint attribute) {
            return [&, attribute](const void* data, size_t stride, size_t offset) {
                use(attribute, data, stride, offset);
            };
        };
        place(mesh.positions, with(Position));
        place(mesh.normals, with(Normal));
        place(mesh.tangents, with(Tangent));
        place(mesh.colors, with(VertexColor));
        for (GLuint channel = 0; channel < 4; ++channel) place(mesh.uv[channel], with(Uv + channel));
        place(mesh.boneWeights, with(Bones));
    };
    auto use = [&](GLuint attribute, GLuint buffer, size_t offset, size_t stride, GLint numbers) {
        glVertexArrayVertexBuffer(array, attribute, buffer, GLintptr(offset), GLsizei(stride));
        glVertexArrayAttribFormat(array, attribute, numbers, GL_FLOAT, GL_FALSE, 0);
        glVertexArrayAttribBinding(array, attribute, attribute);
        glEnableVertexArrayAttrib(array, attribute);
    };
    // Without a stride, all vertices read the same.
    use(Normal, NeutralValues(), 0, 0, 3);
    use(VertexColor, NeutralValues(), 3 * sizeof(float), 0, 4);

    placeAll([](GLuint, const void*, size_t, size_t) {});
    glNamedBufferData(gpu.vertices, GLsizeiptr(size), nullptr, GL_STATIC_DRAW);
    placeAll([&](GLuint attribute, const void* data, size_t stride, size_t offset) {
        if (mesh.positions.empty()) return;
        glNamedBufferSubData(gpu.vertices, GLintptr(offset), GLsizeiptr(stride * mesh.positions.size()),
                             data);
        if (attribute == Bones) {
            glVertexArrayVertexBuffer(array, BoneBinding, gpu.vertices, GLintptr(offset), GLsizei(stride));
            glVertexArrayAttribIFormat(array, Bones, 4, GL_UNSIGNED_SHORT, offsetof(BoneWeights, bones));
            glVertexArrayAttribFormat(array, Weights, 4, GL_FLOAT, GL_FALSE, offsetof(BoneWeights, weights));
            for (GLuint each : {Bones, Weights}) {
                glVertexArrayAttribBinding(array, each, BoneBinding);
                glEnableVertexArrayAttrib(array, each);
            }
            return;
        }
        use(attribute, gpu.vertices, offset, stride, GLint(stride / sizeof(float)));
    });

    // Indices
    gpu.smallIndices = mesh.positions.size() <= 0x10000;
    if (gpu.smallIndices) {
        std::vector<uint16_t> small(mesh.indices.begin(), mesh.indices.end());
        glNamedBufferData(gpu.indices, GLsizeiptr(small.size() * 2), small.data(), GL_STATIC_DRAW);
    } else {
        glNamedBufferData(gpu.indices, GLsizeiptr(mesh.indices.size() * 4), mesh.indices.data(),
                          GL_STATIC_DRAW);
    }
    glVertexArrayElementBuffer(array, gpu.indices);

    // Poses
    glVertexArrayVertexBuffer(array, PoseBinding, PoseBuffer(), 0, PoseSize);
    glVertexArrayBindingDivisor(array, PoseBinding, 1);
    for (GLuint row = 0; row < 4; ++row) {
        glVertexArrayAttribFormat(array, PoseRows + row, 4, GL_FLOAT, GL_FALSE, row * 16);
        glVertexArrayAttribBinding(array, PoseRows + row, PoseBinding);
        glEnableVertexArrayAttrib(array, PoseRows + row);
    }
    gpu.version = mesh.Version();
}

const GpuMesh& OnGpu(const Mesh& mesh) {
    auto* gpu = static_cast<GpuMesh*>(mesh.onGpu.get());
    if (gpu && gpu->owner == &mesh && gpu->version == mesh.Version()) return *gpu;
    if (!gpu || gpu->owner != &mesh) {
        auto made = std::make_shared<GpuMesh>();
        made->owner = &mesh;
        gpu = made.get();
        mesh.onGpu = std::move(made);
    }
    Fill(*gpu, mesh);
    return *gpu;
}
}

void UploadPoses(const void* poses, size_t size) {
    static const GLuint asTexture = [] { // for shaders to look up bones
        GLuint name;
        glCreateTextures(GL_TEXTURE_BUFFER, 1, &name);
        return name;
    }();
    glNamedBufferData(PoseBuffer(), GLsizeiptr(size), poses, GL_STREAM_DRAW);
    glTextureBuffer(asTexture, GL_RGBA32F, PoseBuffer());
    glBindTextureUnit(PoseUnit, asTexture);
}

void DrawMesh(const Mesh& mesh, uint32_t part, uint32_t firstPose, uint32_t poseCount) {
    SubMesh range =
        part < mesh.subMeshes.size() ? mesh.subMeshes[part] : SubMesh{0, uint32_t(mesh.indices.size())};
    if (range.indexCount == 0) return;
    const GpuMesh& gpu = OnGpu(mesh);
    glBindVertexArray(gpu.array);
    size_t indexSize = gpu.smallIndices ? 2 : 4;
    glDrawElementsInstancedBaseInstance(
        range.topology == SubMesh::Lines ? GL_LINES : GL_TRIANGLES, GLsizei(range.indexCount),
        gpu.smallIndices ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT,
        reinterpret_cast<const void*>(range.firstIndex * indexSize), GLsizei(poseCount), firstPose);
}

// The attached pieces of shell as they are drawn: joined into parts that face different ways, so that those behind the
// egg aren't drawn, and a hit changes few of them. Anything that can't be seen is left out: inner skins against
// untouched flesh, walls against a higher neighbour's, and corners of smooth surfaces.
//
// Meshes are joined in the background. Until that is done, a part looks as it did before.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/math/Shapes.h"
#include "engine/objects/References.h"

#include <memory>
#include <vector>

class Component;
class EggShellChunk;
class EggTerrain;
class Material;
class Mesh;
class MeshRenderer;

class ShellBuckets {
public:
    static constexpr int BucketCount = 60;        // with more, drawing costs more than they save
    static int GetBucketIndex(Vector3 direction); // that of the nearest one

    // Without flesh, the shell can be seen from inside as well.
    void EnableBucketRendering(Component& shell, const EggTerrain* flesh,
                               const std::shared_ptr<Material>& material, uint32_t renderingLayers);
    bool IsBucketMode() const { return !_buckets.empty(); } // before that, the rest does nothing
    MeshRenderer* GetBucketRenderer(int bucket) const { return _buckets[size_t(bucket)].renderer.Get(); }

    void AssignChunkToBucket(const EggShellChunk& chunk); // even if its mesh has changed
    void RemoveChunkFromBucket(int chunkId);
    void Clear();

    void RebuildDirtyBuckets(Component& shell); // each frame
    bool IsSettled() const;

private:
    struct Part { // of a joined mesh
        std::shared_ptr<const Mesh> mesh;
        Bounds bounds; // the mesh's, which is quicker to read from here
        float scale;
        bool isDugBehind;
    };
    struct Bucket {
        Ref<MeshRenderer> renderer;
        OrderedMap<int, Part> parts;               // by chunk
        std::vector<std::shared_ptr<Mesh>> meshes; // one is drawn, the others are spare
        bool dirty = true;
    };
    struct Batch { // a bucket being joined in the background
        Ref<MeshRenderer> renderer;
        std::vector<Part> parts;
        std::shared_ptr<Mesh> joined; // null for a bucket that stays as it is
        std::vector<Plane> fronts;
    };
    class Sight;
    static std::vector<Plane> FrontsOf(const std::vector<Part>& parts);
    static void Join(const std::vector<Part>& parts, const Sight& sight, Mesh& joined);

    bool IsDugBehind(Bounds bounds) const;
    void LookBehind();
    void ChangeAround(Bounds bounds);

    std::vector<Bucket> _buckets;
    OrderedMap<int, int> _bucketOfChunk;
    Ref<const EggTerrain> _flesh;
    int _fleshVersion = -1; // when the flesh was last checked
    bool _joining = false;
};

// The attached pieces of shell as they are drawn: joined into 14 parts that face different ways, so that those
// behind the egg can be switched off, and a hit changes few of them.
//
// Meshes are joined in the background. Until that is done, a part looks as it did before.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/math/Vector.h"
#include "engine/objects/References.h"

#include <memory>
#include <vector>

class Component;
class EggShellChunk;
class Material;
class Mesh;
class MeshRenderer;

class ShellBuckets {
public:
    static constexpr int BucketCount = 14;
    static Vector3 GetBucketDirection(int bucket);
    static int GetBucketIndex(Vector3 direction); // the first of equally near ones

    void EnableBucketRendering(Component& shell, const std::shared_ptr<Material>& material,
                               uint32_t renderingLayers);
    bool IsBucketMode() const { return !_buckets.empty(); } // before that, the rest does nothing
    MeshRenderer* GetBucketRenderer(int bucket) const { return _buckets[size_t(bucket)].renderer.Get(); }

    void AssignChunkToBucket(const EggShellChunk& chunk); // also when its mesh has changed
    void RemoveChunkFromBucket(int chunkId);
    void Clear();

    void RebuildDirtyBuckets(Component& shell); // each frame
    bool IsSettled() const;

private:
    struct Part { // of a joined mesh
        std::shared_ptr<const Mesh> mesh;
        float scale;
    };
    struct Bucket {
        Ref<MeshRenderer> renderer;
        OrderedMap<int, Part> parts;               // by chunk
        std::vector<std::shared_ptr<Mesh>> meshes; // one is drawn, the others wait for their turn
        bool dirty = true;
    };
    struct Batch { // work for the background
        Ref<MeshRenderer> renderer;
        std::vector<Part> parts;
        std::shared_ptr<Mesh> joined;
        void Join();
    };
    std::vector<Bucket> _buckets;
    OrderedMap<int, int> _bucketOfChunk;
    bool _joining = false;
};

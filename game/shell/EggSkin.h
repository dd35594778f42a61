// What the egg's shell is wearing. Several owners can ask for a skin; the last one wins, and taking a skin off uncovers
// the one before.
#pragma once

#include "engine/objects/Component.h"

#include <memory>
#include <vector>

class Texture;

class EggSkin : public Component {
    COMPONENT(EggSkin, Component);

public:
    void Wear(Object& owner, std::shared_ptr<Texture> texture); // replaces the owner's earlier skin
    void TakeOff(const Object& owner);
    bool IsWorn() const { return !_requests.empty(); }
    std::shared_ptr<Texture> Worn() const; // or null

protected:
    void Awake() override { Apply(); }
    void OnDestroy() override;

private:
    void Apply();

    struct Request {
        const Object* owner;
        std::shared_ptr<Texture> texture;
    };
    std::vector<Request> _requests;
};

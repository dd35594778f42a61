// What the egg's shell wears. Several may ask; the last one wins, and whoever takes a skin off uncovers the one
// before.
#pragma once

#include "engine/objects/Component.h"

#include <memory>
#include <vector>

class Texture;

class EggSkin : public Component {
    COMPONENT(EggSkin, Component);

public:
    void Wear(Object& owner, std::shared_ptr<Texture> texture); // in place of what the owner asked for before
    void TakeOff(const Object& owner);
    bool IsWorn() const { return !_requests.empty(); }
    std::shared_ptr<Texture> Worn() const; // or none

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

// Tells components what is touching, after each physics step.
//
// Triggers aren't part of Bullet's world. After each step, every trigger with a listener is compared with
// everything around it, asleep or not, and the result with that of the step before. Things that have moved
// farther than their own size since then are also swept along their way.
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Listeners.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/bullet/BulletShapes.h"
#include "engine/physics/bullet/BulletWorld.h"

#include <algorithm>
#include <unordered_map>

// Each step has two halves: the Find methods build sorted lists without calling any listener, then
// the Tell methods report from them. Listeners can destroy what is still to be reported, so pairs
// hold Refs, which are tested again right before use.
class Notices {
public:
    void AfterStep() {
        Simulation& simulation = Simulation::Current();
        // The Find methods read _shape and _body directly, so they need the sync that Collider's
        // own getters would do.
        simulation.Sync();
        FindInside(simulation);
        FindContacts(simulation);
        TellInside();
        TellContacts();
    }

private:
    // Two colliders, in an order that is always the same for the same history.
    struct Pair {
        Ref<Collider> first, second;
        // Copies of the ids, so that pairs can still be ordered and compared after a collider is
        // gone.
        int32_t firstId, secondId;
        Pair(Collider& first, Collider& second)
            : first(first), second(second), firstId(first.InstanceId()), secondId(second.InstanceId()) {}
        bool operator<(const Pair& other) const {
            return firstId != other.firstId ? firstId < other.firstId : secondId < other.secondId;
        }
    };
    struct Touching : Pair {
        using Pair::Pair;
        // While contacts are collected, `begins` says whether the two really met; for pairs that
        // stay in the list, it then says whether this is their first step of contact.
        bool begins = false, awake = false;
        Vector3 velocity;                 // the second's, relative to the first
        std::vector<ContactPoint> points; // with normals towards the first
    };

    // Disabled components are called as well, since only IsAlive is asked, and right before each
    // call because an earlier listener may have destroyed the component.
    template <class Listener, class Call>
    static void Tell(const char* what, GameObject& object, Call&& call) {
        for (Component* component : object.GetAll<Component>())
            if (auto* listener = dynamic_cast<Listener*>(component); listener && component->IsAlive())
                Peer::Current().Run(what, component, [&] { call(*listener); });
    }

    // The answer is the same for all components of a class.
    template <class Listener>
    static bool Hears(const GameObject& object, std::unordered_map<const Class*, bool>& known) {
        for (Component* component : object.Components()) {
            // Only a class not met before is inserted and cast, so each kind of listener needs a
            // map of its own.
            auto [hears, isNew] = known.try_emplace(&component->GetClass());
            if (isNew) hears->second = dynamic_cast<Listener*>(component) != nullptr;
            if (hears->second) return true;
        }
        return false;
    }

    void FindInside(Simulation& simulation);
    void FindPassing(Simulation& simulation, Collider& collider);
    void FindContacts(Simulation& simulation);
    void TellInside();
    void TellContacts();

    // The trigger comes first and the collider inside it second, so two listening triggers can
    // form a pair each way round.
    std::vector<Pair> _inside, _insideBefore;
    // Filled by FindInside and read by FindPassing during the same call, so these pointers need
    // not stay valid any longer.
    std::vector<Collider*> _listening; // triggers
    std::vector<Touching> _touching, _touchingBefore;
    std::unordered_map<const Class*, bool> _hearTriggers, _hearContacts;
};

namespace {
PeerLocal<Notices> s_notices;
FrameHook s_tell(FrameStep::Contacts, "Physics", [] { s_notices->AfterStep(); });

// The exact test needs at least one solid shape, so two that aren't solid never meet, even where
// their bounds overlap.
bool Meet(const Shape& a, const Shape& b) {
    if (!a.bounds.Intersects(b.bounds)) return false;
    if (a.IsSolid()) return Touches(b, a.convex);
    return b.IsSolid() && Touches(a, b.convex);
}
}

void Notices::FindInside(Simulation& simulation) {
    _insideBefore.swap(_inside);
    _inside.clear();
    _listening.clear();
    for (Collider* trigger : simulation.triggers) {
        // A trigger without listeners costs no more than this lookup.
        if (!Hears<TriggerListener>(trigger->gameObject, _hearTriggers)) continue;
        _listening.push_back(trigger);
        simulation.InBox(trigger->_shape.bounds, [&](Collider& other) {
            // At least one of the two has to move: a fixed ball inside a fixed trigger makes no
            // pair.
            if (&other == trigger || !(other.Moves() || trigger->Moves())) return;
            // Parts of the same body don't notice each other.
            if (other._body && other._body == trigger->_body) return;
            if (simulation.MayTouch(*trigger, other) && Meet(trigger->_shape, other._shape))
                _inside.emplace_back(*trigger, other);
        });
    }
    for (Collider* collider : simulation.moving) {
        // Only colliders that aren't triggers are swept, against the triggers where they are now.
        // This has to come before _seenAt is overwritten, as that is where the way begins.
        if (!collider->_isTrigger) FindPassing(simulation, *collider);
        collider->_seenAt = collider->_shape.bounds.Center();
        // Without this flag, a new collider would be swept from a place where it has never been.
        collider->_seen = true;
    }
    // TellInside walks this list and the previous one side by side, which works only if both are
    // sorted.
    std::sort(_inside.begin(), _inside.end());
}

// Sweeps a ball, as thick as the thinnest side of the collider's bounds, from the old centre to
// the new one. With a radius of 0.2, a way of 0.1 is left to the normal test, 1.2 is swept, and 6
// counts as a jump.
void Notices::FindPassing(Simulation& simulation, Collider& collider) {
    constexpr float farthest = 5; // a longer way in one step is a jump
    Vector3 size = collider._shape.bounds.Size(), way = collider._shape.bounds.Center() - collider._seenAt;
    float radius = Min(size.x, Min(size.y, size.z)) * 0.5f, distance = way.Length();
    if (!collider._seen || distance < radius || distance > farthest) return;

    Convex ball = Convex::Sphere(collider._seenAt, radius);
    Bounds passed{collider._seenAt, collider._seenAt};
    passed.Encapsulate(collider._shape.bounds.Center());
    passed.Expand(radius);
    for (Collider* trigger : _listening) {
        if (!trigger->_shape.bounds.Intersects(passed) || !simulation.MayTouch(*trigger, collider)) continue;
        if (trigger->_body && trigger->_body == collider._body) continue;
        SurfaceHit hit;
        hit.distance = distance;
        // What the collider still touches at its new place is already in the list from FindInside,
        // and a second pair would be told twice.
        if (CastConvex(trigger->_shape, ball, way / distance, hit) && !Meet(trigger->_shape, collider._shape))
            _inside.emplace_back(*trigger, collider);
    }
}

void Notices::TellInside() {
    // Both lists are sorted: entries in only one of them have just come or gone.
    std::vector<Pair> now = _inside;
    auto before = _insideBefore.begin();
    // Nothing is told if either collider has been destroyed or the trigger's object is inactive.
    auto exit = [](const Pair& pair) {
        if (!pair.first || !pair.second || !pair.first->gameObject.IsActive()) return;
        Tell<TriggerListener>("OnTriggerExit", pair.first->gameObject, [&](TriggerListener& listener) {
            if (pair.second) listener.OnTriggerExit(*pair.second);
        });
    };
    for (const Pair& pair : now) {
        // If pairs 1, 3 and 4 were there before and 1, 2 and 4 are now, then 1 stays, 2 enters, 3
        // exits and 4 stays.
        for (; before != _insideBefore.end() && *before < pair; ++before) exit(*before);
        // All smaller pairs have been passed, so one that isn't greater must be the same pair.
        bool stays = before != _insideBefore.end() && !(pair < *before);
        if (stays) ++before;
        if (!pair.first || !pair.second) continue;
        Tell<TriggerListener>(stays ? "OnTriggerStay" : "OnTriggerEnter", pair.first->gameObject,
                              [&](TriggerListener& listener) {
                                  // An earlier listener of the same trigger may have destroyed the
                                  // other collider.
                                  if (!pair.second) return;
                                  if (stays)
                                      listener.OnTriggerStay(*pair.second);
                                  else
                                      listener.OnTriggerEnter(*pair.second);
                              });
    }
    // Whatever is left sorts after every present pair, so it has gone too.
    for (; before != _insideBefore.end(); ++before) exit(*before);
}

void Notices::FindContacts(Simulation& simulation) {
    _touchingBefore.swap(_touching);
    _touching.clear();
    // Listeners belong on the body's object, even if the collider that touches is on a child.
    auto objectOf = [](Collider& collider) -> GameObject& {
        return collider._body ? collider._body->gameObject : collider.gameObject;
    };
    auto velocityOf = [](Collider& collider) {
        // A collider without a body counts as standing still.
        return collider._body ? collider._body->_velocityBefore : Vector3();
    };

    btDispatcher& dispatcher = *simulation.world->getDispatcher();
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold& manifold = *dispatcher.getManifoldByIndexInternal(i);
        if (manifold.getNumContacts() == 0) continue;
        const btManifoldPoint& first = manifold.getContactPoint(0);
        if (!simulation.MayTouch(*manifold.getBody0(), *manifold.getBody1())) continue;
        // A Bullet object can consist of several colliders; the first point decides which two of
        // them the whole manifold counts for.
        Collider* a = simulation.PartOf(*manifold.getBody0(), first.m_index0);
        Collider* b = simulation.PartOf(*manifold.getBody1(), first.m_index1);
        if (!a || !b || !simulation.MayTouch(*a, *b)) continue;
        bool awake = manifold.getBody0()->isActive() || manifold.getBody1()->isActive();
        // While both sleep, _hearsContacts keeps its last answer, so the pair stays listed without
        // another lookup.
        if (awake)
            for (Collider* collider : {a, b})
                collider->_hearsContacts = Hears<ContactListener>(objectOf(*collider), _hearContacts);
        if (!a->_hearsContacts && !b->_hearsContacts) continue;

        Touching& touching = _touching.emplace_back(*a, *b);
        touching.awake = awake;
        if (!awake) continue; // nothing is reported, but it continues to touch
        touching.velocity = velocityOf(*b) - velocityOf(*a);
        for (int k = 0; k < manifold.getNumContacts(); ++k) {
            const btManifoldPoint& point = manifold.getContactPoint(k);
            // Bullet also keeps points for things that are merely close. One with a gap and no
            // impulse doesn't count as meeting yet.
            touching.begins |= point.getDistance() <= 0 || point.m_appliedImpulse > 0;
            // Bullet's normal on B points towards A, which is the pair's first collider.
            touching.points.push_back(
                {FromBullet(point.getPositionWorldOnB()), FromBullet(point.m_normalWorldOnB)});
        }
    }
    // The walk below needs both lists sorted, and erasing from this one keeps its order for the
    // next step.
    std::stable_sort(_touching.begin(), _touching.end());

    // Two that have come close only start touching when they really meet; then they stay in touch until they
    // are apart.
    auto before = _touchingBefore.begin();
    std::erase_if(_touching, [&](Touching& touching) {
        while (before != _touchingBefore.end() && *before < touching) ++before;
        bool stays = before != _touchingBefore.end() && !(touching < *before);
        // A pair with a gap of 0.01 and no impulse is dropped if it is new, but kept if it was
        // listed before.
        bool counts = stays || touching.begins;
        touching.begins = !stays;
        return !counts;
    });
}

void Notices::TellContacts() {
    // A copy, because the normals in it are turned round below; sleeping pairs remain in _touching
    // only.
    std::vector<Touching> told;
    std::copy_if(_touching.begin(), _touching.end(), std::back_inserter(told),
                 [](const Touching& touching) { return touching.awake; });
    for (Touching& touching : told) {
        for (bool swapped : {false, true}) {
            // Tested for each side anew, as listeners on the first side may have destroyed either
            // collider.
            if (!touching.first || !touching.second) break;
            Collider &own = swapped ? *touching.second : *touching.first,
                     &other = swapped ? *touching.first : *touching.second;
            // The points were collected for the first collider, so the second one needs its
            // normals reversed, just like the velocity.
            if (swapped)
                for (ContactPoint& point : touching.points) point.normal = -point.normal;
            if (!own._hearsContacts) continue;
            // This refers to the points in `told` rather than holding its own, so a listener that
            // needs them after the call has to copy them.
            Contact contact{own, other, swapped ? -touching.velocity : touching.velocity, touching.points};
            GameObject& object = own._body ? own._body->gameObject : own.gameObject;
            Tell<ContactListener>(touching.begins ? "OnContactBegin" : "OnContactStay", object,
                                  [&](ContactListener& listener) {
                                      if (!touching.first || !touching.second) return;
                                      if (touching.begins)
                                          listener.OnContactBegin(contact);
                                      else
                                          listener.OnContactStay(contact);
                                  });
        }
    }
}

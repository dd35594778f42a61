// The facility's announcer. Server code anywhere asks it to say what stands in the script under an id
// (content/Data/pa.json):
//
//     PADirector::ServerAnnounceOnce("HeatMaxed");
//     if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce("ShopOpen");
//
// The server says one thing after the other, in the order asked for; all peers hear and read it.
#pragma once

#include "engine/net/NetworkComponent.h"

#include <functional>
#include <string>

class PADirector : public NetworkComponent {
    COMPONENT(PADirector, NetworkComponent);

public:
    using OnSpoken = std::function<void(bool spoken)>; // once: when it is sent, or will never be

    static PADirector* Instance(); // none in scenes without one

    // `argument` fills the text's {0}; it may be the key of a text itself.
    void ServerAnnounce(const std::string& id, const std::string& argument = "", bool argumentIsKey = false,
                        OnSpoken onSpoken = {});
    static void ServerAnnounceOnce(const std::string& id); // unless this world has heard it
    void ServerClearQueue(const std::string& reason);
    float ServerEstimateSeconds(const std::string& id) const; // that it will take; 0 when it can't be said
    float ServerQuietSeconds() const;                         // since it last spoke; below 0 while it speaks
    int ServerPendingCount() const;
};

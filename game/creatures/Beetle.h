// A beetle, as those who crush one see it. There are none yet.
#pragma once

class Connection;

class Beetle {
public:
    virtual ~Beetle() = default;
    virtual void ServerKill(Connection* killer) = 0; // none: nobody's merit
};

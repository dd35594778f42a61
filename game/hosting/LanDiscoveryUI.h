// Shows the games on the local network as buttons that join them. It searches while it is open.
#pragma once

#include "engine/ui/layout/RectTransform.h"
#include "game/hosting/LanDiscovery.h"

class LANDiscoveryUI : public Component {
    COMPONENT(LANDiscoveryUI, Component);

public:
    Ref<LANDiscovery> lanDiscovery; // null: the network manager's
    Ref<RectTransform> serverItemHolder;
    Ref<GameObject> serverItem; // a button with a label; can be in the holder, switched off

protected:
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    void UpdateServerList();
    GameObject& MakeItem(size_t place);

    std::vector<Ref<GameObject>> _items; // a button for each server, in the same order
    bool _joins = false, _isOld = false;
};

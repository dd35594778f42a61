// Entries of the handbook that stay blacked out until the crew has earned them.
#pragma once

#include "engine/objects/Component.h"
#include "engine/ui/canvas/Sprite.h"
#include "game/words/ResourceType.h"

class Redaction : public Component {
    COMPONENT(Redaction, Component);

public:
    enum Clearance : int32_t { Layer, Event, ScannerSensitivity }; // what it waits for
    Clearance clearance = Layer;
    ResourceType layer = ResourceType::EggTissue;
    std::string eventId;
    int sensitivityLevel = 1;

    bool IsCleared() const;
};
ENUM(Redaction::Clearance);

// Blacks out the words of the text on its object.
class RedactedText : public Redaction {
    COMPONENT(RedactedText, Redaction);

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    std::string _open; // the bar's tag
};

// Shows another picture instead.
class RedactedImage : public Redaction {
    COMPONENT(RedactedImage, Redaction);

public:
    std::shared_ptr<Sprite> revealed, redacted;

protected:
    void LateUpdate() override;
};

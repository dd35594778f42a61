// The listener that this peer hears through.
#pragma once

class AudioListener;

namespace AudioListenerUtil {
AudioListener* Active(); // the first active one in the scenes, or null
}

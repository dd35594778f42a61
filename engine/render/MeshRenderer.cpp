#include "engine/render/MeshRenderer.h"

COMPONENT_CLASS(MeshRenderer) { FIELDS(mesh); }

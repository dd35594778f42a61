#include "game/menus/SideShade.h"

COMPONENT_CLASS(SideShade) {}

void SideShade::Fill(UiMesh& mesh) {
    Rect area = rect.GetRect();
    mesh.Use(nullptr);
    mesh.AddBox(area, {color});
    for (UiVertex& corner : mesh.vertices)
        if (corner.position.x > area.x + area.width / 2) corner.color.a = 0;
}

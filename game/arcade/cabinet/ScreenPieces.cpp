#include "game/arcade/cabinet/ScreenPieces.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/layout/RectTransform.h"

RectTransform& ScreenPieces::Add(const GameObject& original, GameObject& parent) {
    if (_used == _pieces.size())
        _pieces.push_back(Instantiate(original, &parent.transform).Get<RectTransform>());
    RectTransform& piece = *_pieces[_used++];
    if (!piece.gameObject.IsActiveSelf()) piece.gameObject.SetActive(true);
    return piece;
}

void ScreenPieces::End() {
    for (size_t i = _used; i < _pieces.size(); ++i)
        if (_pieces[i] && _pieces[i]->gameObject.IsActiveSelf()) _pieces[i]->gameObject.SetActive(false);
}

#pragma once

namespace Talvaro
{

class BaseCharacterModel;
class ICharacterData;
class SceneObject;

// Instantiates the character's entity template under `parent` as a preview, which takes no part in networking or
// physics. Returns its model, not yet dressed, or null if the template is unknown.
BaseCharacterModel *InstantiateModel(ICharacterData &data, SceneObject *parent);

}

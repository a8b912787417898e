#include "model/base/CheckModels.h"

#include <set>

#include "engine/core/scene/Application.h"
#include "model/base/BaseCharacterModel.h"

namespace Talvaro
{

namespace
{

// Reports the members called `field`, at any depth, whose value is not among the sockets.
void CheckSocketNames(Content &content, const ContentFiles::File &file, const Json &json, const std::string &field,
					  const std::set<std::string> &sockets)
{
	for (const Json &item : json.Items())
		CheckSocketNames(content, file, item, field, sockets);
	for (const auto &[name, value] : json.Members())
		if (name != field)
			CheckSocketNames(content, file, value, field, sockets);
		else if (!value.AsString().empty() && !sockets.contains(value.AsString()))
			content.AddProblem({file.key + ".json", value.Line(), file.json.PathOf(value),
								"no model has a socket \"" + value.AsString() + "\": nothing is shown"});
}

}

void CheckModels(Application &app)
{
	std::set<std::string> effectSockets, equipmentSockets;
	for (const GameEntityModel *model : app.content.TemplatesWith<GameEntityModel>())
		for (const EffectContainer &container : model->effectContainers)
			effectSockets.insert(container.effectSocket);
	for (const BaseCharacterModel *model : app.content.TemplatesWith<BaseCharacterModel>())
		for (const EquipmentContainer &container : model->equipmentContainers)
			equipmentSockets.insert(container.equipSocket);
	for (const auto &[key, file] : app.content.Files().Files())
	{
		CheckSocketNames(app.content, file, file.json, "effectSocket", effectSockets);
		CheckSocketNames(app.content, file, file.json, "equipSocket", equipmentSockets);
	}
}

}

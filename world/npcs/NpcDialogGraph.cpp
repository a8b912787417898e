/*
 * Loads a conversation from one JSON object and turns its labels into links between dialogs.
 * Loading takes two passes: LoadNode creates the dialogs, then ConnectNode resolves the labels
 * through the dialogs' own ports. Mistakes are reported to the loader, with the closest known name
 * where there is one, and the rest of the graph still loads. GetDialogs later names the dialogs by
 * position.
 */
#include "world/npcs/NpcDialogGraph.h"

#include <algorithm>

#include <fmt/core.h>

#include "world/npcs/NpcDialog.h"

namespace Talvaro
{

namespace
{

using GraphNodes = std::vector<NpcDialogGraph::Node>;

std::string Suggestion(std::string_view name, const std::vector<std::string_view> &known)
{
	const auto closest = ClosestMatch(name, known);
	return closest.empty() ? "" : fmt::format("; did you mean \"{}\"?", closest);
}

std::shared_ptr<BaseNpcDialog> LoadNode(const Json &json, Loader &loader)
{
	if (!json.IsObject())
	{
		// A string is a note and gives null silently. Anything else that is not an object also
		// gives null, but is reported.
		if (!json.IsString())
			loader.ReportTypeMismatch(json, "a dialog or a note");
		return nullptr;
	}
	const ClassType &type = TypeOf<NpcDialog>();
	std::shared_ptr<BaseNpcDialog> dialog(static_cast<NpcDialog *>(type.Make()));
	for (const auto &[name, value] : json.Members())
		if (const FieldInfo *field = type.Field(name))
			loader.LoadField(static_cast<Object *>(dialog.get()), *field, value);
		else if (name != "links")
		{
			std::vector<std::string_view> known;
			for (const FieldInfo &other : type.Fields())
				known.push_back(other.name);
			loader.ReportProblem(value, fmt::format("NpcDialog has no field \"{}\"{}", name, Suggestion(name, known)));
		}
	return dialog;
}

void ConnectNode(const GraphNodes &nodes, BaseNpcDialog &dialog, const Json &links, Loader &loader)
{
	if (!links.IsObject())
		return loader.ReportTypeMismatch(links, "an object of ports and labels");
	for (const auto &[port, label] : links.Members())
	{
		const auto target = std::ranges::find(nodes, label.AsString(), &NpcDialogGraph::Node::label);
		// The label of a note counts as unknown, because there is no dialog to lead to.
		if (target == nodes.end() || !target->dialog)
		{
			std::vector<std::string_view> known;
			for (const NpcDialogGraph::Node &node : nodes)
				if (node.dialog)
					known.push_back(node.label);
			loader.ReportProblem(label, fmt::format("no dialog \"{}\" in this graph{}", label.AsString(),
													Suggestion(label.AsString(), known)));
		}
		else if (dialog.OnCreateConnection({&dialog, port}, {target->dialog.get(), "input"}))
			target->dialog->input = &dialog;
		else
			loader.ReportProblem(label, fmt::format("the dialog has no port \"{}\"", port));
	}
}

}

void NpcDialogGraph::Describe(ClassInfo<NpcDialogGraph> &c)
{
	c.Base<BaseNpcDialogGraph>();
	c.Fields<&NpcDialogGraph::nodes>();
}

std::vector<BaseNpcDialog *> NpcDialogGraph::GetDialogs()
{
	std::vector<BaseNpcDialog *> dialogs;
	for (const Node &node : nodes)
	{
		// The number is the node's place in the graph: in a graph called "Smith" the third node
		// becomes "Smith 2". Notes take a number too, as their null is added below, so inserting
		// one renames the dialogs after it.
		if (node.dialog)
			node.dialog->SetName(fmt::format("{} {}", Name(), dialogs.size()));
		dialogs.push_back(node.dialog.get());
	}
	return dialogs;
}

void ValueTraits<GraphNodes>::Load(GraphNodes &nodes, const Json &json, Loader &loader)
{
	if (!json.IsObject())
		return loader.ReportTypeMismatch(json, Name());
	nodes.clear();
	for (const auto &[label, node] : json.Members())
		nodes.push_back({label, LoadNode(node, loader)});
	// Starts only when all nodes exist, so that a link can point forward or back in a circle.
	for (const NpcDialogGraph::Node &node : nodes)
		if (const Json *links = node.dialog ? json.Find(node.label)->Find("links") : nullptr)
			ConnectNode(nodes, *node.dialog, *links, loader);
}

std::string ValueTraits<GraphNodes>::Print(const GraphNodes &nodes)
{
	std::string text;
	for (const NpcDialogGraph::Node &node : nodes)
		text += (text.empty() ? "" : ", ") + node.label;
	return '[' + text + ']';
}

}

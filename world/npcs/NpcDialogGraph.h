#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/contracts/BaseNpcDialog.h"

namespace Talvaro
{

// A conversation in one file: labelled nodes in order, the first being where it starts. A node has the fields of an
// NpcDialog, and "links" from its ports to the labels of other nodes. A node that is just a string is a note.
//
//   {"class": "NpcDialogGraph", "nodes": {
//       "Greeting": {"description": "Good day.", "menus": [{"title": "Your wares?"}], "links": {"menus 0": "Shop"}},
//       "Shop": {"type": "Shop", "sellItems": [{"item": "Bread", "sellPrice": 6}]}
//   }}
//
// Data ids follow from the order, not from the labels. No save file holds them.
class NpcDialogGraph : public BaseNpcDialogGraph
{
public:
	static void Describe(ClassInfo<NpcDialogGraph> &c);

	struct Node
	{
		std::string label;
		std::shared_ptr<BaseNpcDialog> dialog; // null for a note
	};
	std::vector<Node> nodes;

	std::vector<BaseNpcDialog *> GetDialogs() override;
	BaseNpcDialog *StartDialog(BaseNpcDialog *fallback) const override
	{
		return nodes.empty() ? fallback : nodes.front().dialog.get();
	}
};

template <>
struct ValueTraits<std::vector<NpcDialogGraph::Node>> : Detail::PlainTraits<std::vector<NpcDialogGraph::Node>>
{
	static std::string Name() { return "an object of labels and dialogs"; }
	static void Load(std::vector<NpcDialogGraph::Node> &nodes, const Json &json, Loader &loader);
	static std::string Print(const std::vector<NpcDialogGraph::Node> &nodes);
};

}

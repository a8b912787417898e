#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/language/Language.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

class BaseNpcDialog;
class Picture;

// One end of a link in a dialog graph. An output port is named like the field that the link sets.
struct NodePort
{
	BaseNpcDialog *node = nullptr;
	std::string_view fieldName;
};

// Base class of NPC dialogs: an asset of its own, or a node of a graph. The concrete dialogs are in the simulation
// library.
class BaseNpcDialog : public Asset
{
public:
	static void Describe(ClassInfo<BaseNpcDialog> &c);

	BaseNpcDialog *input = nullptr; // the node that was last linked to this one
	std::string title;
	std::vector<LanguageData> titles; // translations
	std::string description;
	std::vector<LanguageData> descriptions;
	Picture *icon = nullptr;

	// The data id is the hash of the name, and all that travels on the wire.
	const std::string &Id() const { return Name(); }
	int DataId() const { return MakeDataId(Id()); }
	static int MakeDataId(std::string_view id);
	// Localized.
	std::string Title() const { return Language::GetText(titles, title); }
	std::string Description() const { return Language::GetText(descriptions, description); }

	virtual BaseNpcDialog *GetValue(const NodePort &port) const { return port.node; }
	// These return false if this node has no such output port.
	virtual bool OnCreateConnection(const NodePort &from, const NodePort &to) { return SetDialogByPort(from, to); }
	virtual bool OnRemoveConnection(const NodePort &port) { return SetDialogByPort(port, {}); }

	// Registers the items, quests and dialogs that it references.
	virtual void PrepareRelatesData() {}
	virtual bool IsShop() const { return false; }

protected:
	virtual bool SetDialogByPort(const NodePort &from, const NodePort &to) { return false; }
};

// A graph of linked dialogs.
class BaseNpcDialogGraph : public Asset
{
public:
	static void Describe(ClassInfo<BaseNpcDialogGraph> &c);
	// Returns the nodes in order, each named after the graph plus its index. A node that is no dialog gives null.
	virtual std::vector<BaseNpcDialog *> GetDialogs() = 0;
	// The first node, or `fallback` for a graph without nodes.
	virtual BaseNpcDialog *StartDialog(BaseNpcDialog *fallback) const = 0;
};

}

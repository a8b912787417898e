#pragma once

#include <vector>

#include "engine/core/content/Content.h"

namespace Talvaro
{

// Base class of NPC dialogs. The concrete dialogs are in the simulation library.
class BaseNpcDialog : public Asset
{
public:
	static void Describe(ClassInfo<BaseNpcDialog> &c);
	int DataId() const;
	// Registers the items, quests and dialogs that it references.
	virtual void PrepareRelatesData() {}
};

// A graph of linked dialogs.
class BaseNpcDialogGraph : public Asset
{
public:
	static void Describe(ClassInfo<BaseNpcDialogGraph> &c);
	// Returns the nodes in order, each named after the graph plus its index.
	virtual std::vector<BaseNpcDialog *> GetDialogs() = 0;
};

}

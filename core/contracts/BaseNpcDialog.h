#pragma once

#include <vector>

#include "engine/core/content/Content.h"

namespace Talvaro
{

// What an NPC says and offers. The dialogs themselves belong to the world.
class BaseNpcDialog : public Asset
{
public:
	static void Describe(ClassInfo<BaseNpcDialog> &c);
	int DataId() const;
	// Registers the items, quests and further dialogs that it refers to.
	virtual void PrepareRelatesData() {}
};

// Dialogs that follow each other.
class BaseNpcDialogGraph : public Asset
{
public:
	static void Describe(ClassInfo<BaseNpcDialogGraph> &c);
	// In order. Each has the graph's name with its place behind it.
	virtual std::vector<BaseNpcDialog *> GetDialogs() = 0;
};

}

#pragma once

#include <vector>

#include "engine/core/content/Content.h"

namespace Talvaro
{

class BaseItem;
class BaseSkill;

class ItemListTable : public Asset
{
public:
	static void Describe(ClassInfo<ItemListTable> &c);
	std::vector<BaseItem *> tableItems;
};

class SkillTable : public Asset
{
public:
	static void Describe(ClassInfo<SkillTable> &c);
	std::vector<BaseSkill *> skills;
};

}

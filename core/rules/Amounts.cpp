#include "core/rules/Amounts.h"

#include "core/items/BaseItem.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

template <class T> void DescribeOfAttribute(ClassInfo<T> &c)
{
	c.template Fields<&T::attribute, &T::amount>();
}

template <class T> void DescribeOfElement(ClassInfo<T> &c)
{
	c.template Fields<&T::damageElement, &T::amount>();
}

}

void ItemAmount::Describe(ClassInfo<ItemAmount> &c)
{
	c.Fields<&ItemAmount::item, &ItemAmount::amount>();
}

void AttributeAmount::Describe(ClassInfo<AttributeAmount> &c)
{
	DescribeOfAttribute(c);
}
void AttributeIncremental::Describe(ClassInfo<AttributeIncremental> &c)
{
	DescribeOfAttribute(c);
}
void ResistanceAmount::Describe(ClassInfo<ResistanceAmount> &c)
{
	DescribeOfElement(c);
}
void ResistanceIncremental::Describe(ClassInfo<ResistanceIncremental> &c)
{
	DescribeOfElement(c);
}
void ArmorAmount::Describe(ClassInfo<ArmorAmount> &c)
{
	DescribeOfElement(c);
}
void ArmorIncremental::Describe(ClassInfo<ArmorIncremental> &c)
{
	DescribeOfElement(c);
}
void DamageAmount::Describe(ClassInfo<DamageAmount> &c)
{
	DescribeOfElement(c);
}
void DamageIncremental::Describe(ClassInfo<DamageIncremental> &c)
{
	DescribeOfElement(c);
}

void DamageInflictionAmount::Describe(ClassInfo<DamageInflictionAmount> &c)
{
	c.Fields<&DamageInflictionAmount::damageElement, &DamageInflictionAmount::rate>();
}

void DamageInflictionIncremental::Describe(ClassInfo<DamageInflictionIncremental> &c)
{
	c.Fields<&DamageInflictionIncremental::damageElement, &DamageInflictionIncremental::rate>();
}

void DamageEffectivenessAttribute::Describe(ClassInfo<DamageEffectivenessAttribute> &c)
{
	c.Fields<&DamageEffectivenessAttribute::attribute, &DamageEffectivenessAttribute::effectiveness>();
}

void SkillLevel::Describe(ClassInfo<SkillLevel> &c)
{
	c.Fields<&SkillLevel::skill, &SkillLevel::level>();
}

}

#pragma once

#include <memory>
#include <vector>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

// A list that is shared by all copies of its object until one of them edits it. For tables that are only read in play.
template <class T> class SharedTable
{
public:
	const std::vector<T> &Get() const
	{
		static const std::vector<T> none;
		return rows ? *rows : none;
	}
	std::vector<T> &Edit()
	{
		if (rows.use_count() != 1)
			rows = std::make_shared<std::vector<T>>(Get());
		return *rows;
	}

private:
	std::shared_ptr<std::vector<T>> rows;
};

template <class T> struct ValueTraits<SharedTable<T>>
{
	using Rows = ValueTraits<std::vector<T>>;
	static std::string Name() { return Rows::Name(); }
	static void Load(SharedTable<T> &value, const Json &json, Loader &loader)
	{
		Rows::Load(value.Edit(), json, loader);
	}
	static void Copy(SharedTable<T> &to, const SharedTable<T> &from) { to = from; }
	static std::string Print(const SharedTable<T> &value) { return Rows::Print(value.Get()); }
};

}

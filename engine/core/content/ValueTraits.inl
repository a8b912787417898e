// ValueTraits for the engine's built-in types. Included by Describe.h; code that does not depend on the type belongs in
// ValueTraits.cpp, since these templates are instantiated for every reflected field type.
#pragma once

#include <limits>

#include "engine/core/object/EnumNames.h"
#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace Detail
{
std::string PrintObject(const Object *object);
std::string PrintFields(const void *value, const ClassType &type);
void CopyFields(void *to, const void *from, const ClassType &type);
bool LoadNumbers(float *values, int count, const Json &json, Loader &loader, std::string_view expected);
bool LoadColor(Color &value, const Json &json, Loader &loader);
long long LoadEnum(long long current, const Json &json, Loader &loader, const EnumTable &table, std::string_view name);
std::string PrintEnum(long long value, const EnumTable &table);
std::string Concat(std::string_view first, std::string_view second);
// Defers the lookup of a reference. `assign` stores the object that was found, or null, in `reference`.
void LoadReference(void *reference, const Json &json, Loader &loader, std::string_view typeName,
				   bool (*matches)(Object &), void (*assign)(void *reference, Object *found));

template <class T> struct PlainTraits
{
	static void Copy(T &to, const T &from) { to = from; }
};
}

template <> struct ValueTraits<bool> : Detail::PlainTraits<bool>
{
	static std::string Name() { return "a bool"; }
	static void Load(bool &value, const Json &json, Loader &loader)
	{
		if (json.IsBool())
			value = json.AsBool();
		else
			loader.ReportTypeMismatch(json, Name());
	}
	static std::string Print(bool value) { return value ? "true" : "false"; }
};

template <class T>
struct ValueTraits<T, std::enable_if_t<std::is_integral_v<T> && !std::is_same_v<T, bool>>> : Detail::PlainTraits<T>
{
	static std::string Name() { return "an integer"; }
	static void Load(T &value, const Json &json, Loader &loader)
	{
		if (!json.IsInteger())
			return loader.ReportTypeMismatch(json, Name());
		if (!std::in_range<T>(json.AsInteger()))
			return loader.ReportProblem(json, "the number must lie between " +
												  std::to_string(std::numeric_limits<T>::min()) + " and " +
												  std::to_string(std::numeric_limits<T>::max()));
		value = static_cast<T>(json.AsInteger());
	}
	static std::string Print(T value) { return std::to_string(value); }
};

template <class T> struct ValueTraits<T, std::enable_if_t<std::is_floating_point_v<T>>> : Detail::PlainTraits<T>
{
	static std::string Name() { return "a number"; }
	static void Load(T &value, const Json &json, Loader &loader)
	{
		if (!json.IsNumber())
			return loader.ReportTypeMismatch(json, Name());
		value = static_cast<T>(json.AsNumber());
	}
	static std::string Print(T value) { return NumberToString(value); }
};

template <> struct ValueTraits<std::string> : Detail::PlainTraits<std::string>
{
	static std::string Name() { return "a string"; }
	static void Load(std::string &value, const Json &json, Loader &loader)
	{
		if (json.IsString())
			value = json.AsString();
		else
			loader.ReportTypeMismatch(json, Name());
	}
	static std::string Print(const std::string &value) { return '"' + value + '"'; }
};

template <class T>
struct ValueTraits<
	T, std::enable_if_t<std::is_same_v<T, Vector2> || std::is_same_v<T, Vector3> || std::is_same_v<T, Vector4>>>
	: Detail::PlainTraits<T>
{
	static std::string Name() { return "an array of " + std::to_string(T::length()) + " numbers"; }
	static void Load(T &value, const Json &json, Loader &loader)
	{
		Detail::LoadNumbers(&value[0], T::length(), json, loader, Name());
	}
	static std::string Print(const T &value)
	{
		std::string text = "[";
		for (int i = 0; i < T::length(); ++i)
			text += (i ? ", " : "") + NumberToString(value[i]);
		return text + "]";
	}
};

template <> struct ValueTraits<Quaternion> : Detail::PlainTraits<Quaternion>
{
	static std::string Name() { return "three angles in degrees"; }
	static void Load(Quaternion &value, const Json &json, Loader &loader)
	{
		Vector3 angles;
		if (Detail::LoadNumbers(&angles[0], 3, json, loader, Name()))
			value = FromEuler(angles);
	}
	static std::string Print(const Quaternion &value) { return ValueTraits<Vector3>::Print(ToEuler(value)); }
};

template <> struct ValueTraits<Color> : Detail::PlainTraits<Color>
{
	static std::string Name() { return "a colour (\"#RRGGBB\" or an array of numbers)"; }
	static void Load(Color &value, const Json &json, Loader &loader)
	{
		if (!Detail::LoadColor(value, json, loader))
			loader.ReportTypeMismatch(json, Name());
	}
	static std::string Print(const Color &value)
	{
		return ValueTraits<Vector4>::Print({value.r, value.g, value.b, value.a});
	}
};

// An enumerator name, or an array of names for flags.
template <class T> struct ValueTraits<T, std::enable_if_t<std::is_enum_v<T>>> : Detail::PlainTraits<T>
{
	static std::string Name() { return Detail::Concat("a name of ", Detail::TypeName<T>()); }
	static void Load(T &value, const Json &json, Loader &loader)
	{
		value = static_cast<T>(
			Detail::LoadEnum(static_cast<long long>(value), json, loader, EnumNames<T>(), Detail::TypeName<T>()));
	}
	static std::string Print(T value) { return Detail::PrintEnum(static_cast<long long>(value), EnumNames<T>()); }
};

template <class T> struct ValueTraits<std::vector<T>>
{
	static std::string Name() { return "an array"; }
	static void Load(std::vector<T> &value, const Json &json, Loader &loader)
	{
		if (!json.IsArray())
			return loader.ReportTypeMismatch(json, Name());
		// Size the vector first: deferred references keep pointers to its elements.
		value = std::vector<T>(json.Items().size());
		for (std::size_t i = 0; i < value.size(); ++i)
			ValueTraits<T>::Load(value[i], json.Items()[i], loader);
	}
	static void Copy(std::vector<T> &to, const std::vector<T> &from)
	{
		to.resize(from.size());
		for (std::size_t i = 0; i < from.size(); ++i)
			ValueTraits<T>::Copy(to[i], from[i]);
	}
	static std::string Print(const std::vector<T> &value)
	{
		std::string text = "[";
		for (std::size_t i = 0; i < value.size(); ++i)
			text += (i ? ", " : "") + ValueTraits<T>::Print(value[i]);
		return text + "]";
	}
};

// std::vector<bool> has no addressable elements.
template <> struct ValueTraits<std::vector<bool>>;

template <class T, std::size_t N> struct ValueTraits<std::array<T, N>>
{
	static std::string Name() { return "an array of " + std::to_string(N); }
	static void Load(std::array<T, N> &value, const Json &json, Loader &loader)
	{
		if (!json.IsArray() || json.Items().size() > N)
			return loader.ReportTypeMismatch(json, Name());
		for (std::size_t i = 0; i < json.Items().size(); ++i)
			ValueTraits<T>::Load(value[i], json.Items()[i], loader);
	}
	static void Copy(std::array<T, N> &to, const std::array<T, N> &from)
	{
		for (std::size_t i = 0; i < N; ++i)
			ValueTraits<T>::Copy(to[i], from[i]);
	}
	static std::string Print(const std::array<T, N> &value)
	{
		return ValueTraits<std::vector<T>>::Print({value.begin(), value.end()});
	}
};

template <class T> struct ValueTraits<std::optional<T>>
{
	static std::string Name() { return ValueTraits<T>::Name(); }
	static void Load(std::optional<T> &value, const Json &json, Loader &loader)
	{
		if (json.IsNull())
			return value.reset();
		ValueTraits<T>::Load(value.emplace(), json, loader);
	}
	static void Copy(std::optional<T> &to, const std::optional<T> &from)
	{
		if (from)
			ValueTraits<T>::Copy(to.emplace(), *from);
		else
			to.reset();
	}
	static std::string Print(const std::optional<T> &value) { return value ? ValueTraits<T>::Print(*value) : "none"; }
};

template <class T> struct ValueTraits<std::map<std::string, T>>
{
	static std::string Name() { return "an object of names and values"; }
	static void Load(std::map<std::string, T> &value, const Json &json, Loader &loader)
	{
		if (!json.IsObject())
			return loader.ReportTypeMismatch(json, Name());
		value.clear();
		for (const auto &[key, item] : json.Members())
			ValueTraits<T>::Load(value[key], item, loader);
	}
	static void Copy(std::map<std::string, T> &to, const std::map<std::string, T> &from)
	{
		to.clear();
		for (const auto &[key, item] : from)
			ValueTraits<T>::Copy(to[key], item);
	}
	static std::string Print(const std::map<std::string, T> &value)
	{
		std::string text = "{";
		for (const auto &[key, item] : value)
			text += (text.size() > 1 ? ", " : "") + key + ": " + ValueTraits<T>::Print(item);
		return text + "}";
	}
};

// An asset, by name or key.
template <class T> struct ValueTraits<T *, std::enable_if_t<std::is_base_of_v<Asset, T>>> : Detail::PlainTraits<T *>
{
	static std::string Name() { return Detail::Concat("the name of a ", Detail::TypeName<std::remove_const_t<T>>()); }
	static void Load(T *&value, const Json &json, Loader &loader)
	{
		Object *found = loader.FindAsset(json, TypeOf<std::remove_const_t<T>>());
		value = found ? found->Type().template Cast<std::remove_const_t<T>>(found) : nullptr;
	}
	static std::string Print(T *value) { return Detail::PrintObject(value); }
};

// A component, interface or scene object of the same file, or a template.
template <class T> struct ValueTraits<Ref<T>>
{
	static std::string Name() { return Detail::Concat("a reference to a ", Detail::TypeName<T>()); }
	static void Load(Ref<T> &value, const Json &json, Loader &loader)
	{
		value = nullptr;
		Detail::LoadReference(
			&value, json, loader, Detail::TypeName<T>(),
			[](Object &object) { return dynamic_cast<T *>(&object) != nullptr; },
			[](void *reference, Object *found) { *static_cast<Ref<T> *>(reference) = dynamic_cast<T *>(found); });
	}
	static void Copy(Ref<T> &to, const Ref<T> &from) { to = ObjectCopier::Remap(from.Get()); }
	static std::string Print(const Ref<T> &value)
	{
		return Detail::PrintObject(dynamic_cast<const Object *>(value.Get()));
	}
};

template <class... Args> struct ValueTraits<Event<Args...>>
{
	static std::string Name() { return "a method (\"Object.Method\") or an array of them"; }
	static void Load(Event<Args...> &value, const Json &json, Loader &loader)
	{
		if (json.IsArray())
		{
			for (const Json &item : json.Items())
				LoadOne(value, item, loader);
		}
		else if (!json.IsNull())
			LoadOne(value, json, loader);
	}
	static void LoadOne(Event<Args...> &value, const Json &json, Loader &loader)
	{
		if (!json.IsString())
			return loader.ReportTypeMismatch(json, Name());
		loader.Defer(
			[&value, &json, &loader]
			{
				const Loader::Binding found = loader.FindBinding(json);
				if (!found.methodInfo)
					return;
				if (found.methodInfo->argument && !found.constant &&
					!FirstArgumentIs(found.methodInfo->argument->typeIndex))
					return loader.ReportProblem(json, found.methodInfo->name + " needs " +
														  found.methodInfo->argument->Name() +
														  ", which this event does not provide");
				value.Bind(found.target, *found.methodInfo, found.constant);
			});
	}
	static void Copy(Event<Args...> &to, const Event<Args...> &from)
	{
		to.Clear();
		to.CopyBound(from, [](Object *target) { return ObjectCopier::Remap(target); });
	}
	static std::string Print(const Event<Args...> &value) { return value.IsEmpty() ? "unbound" : "bound"; }

private:
	static bool FirstArgumentIs(std::size_t expected)
	{
		bool gives = false, isFirst = true;
		((gives = gives || (isFirst && Detail::typeIndex<std::remove_cvref_t<Args>> == expected), isFirst = false),
		 ...);
		return gives;
	}
};

// Structs with a Describe function.
template <class T> struct ValueTraits<T, std::enable_if_t<Detail::Described<T> && !std::is_base_of_v<Object, T>>>
{
	static std::string Name() { return Detail::Concat("a ", Detail::TypeName<T>()); }
	static void Load(T &value, const Json &json, Loader &loader) { loader.LoadFields(&value, TypeOf<T>(), json); }
	static void Copy(T &to, const T &from)
	{
		if constexpr (std::is_copy_assignable_v<T>)
			to = from; // also copies the members that are not reflected
		Detail::CopyFields(&to, &from, TypeOf<T>());
	}
	static std::string Print(const T &value) { return Detail::PrintFields(&value, TypeOf<T>()); }
};

}

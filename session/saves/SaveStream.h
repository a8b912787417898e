#pragma once

#include <cstdint>
#include <cstring>
#include <deque>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

// Save files are streams of objects in the published MS-NRBF format: classes with named and typed members, arrays and
// texts, which refer to each other by number. This is the format itself; what stands in the files of the game is in
// SaveRecords.h.
namespace Talvaro
{

// How objects of a class stand in a file. One function names the members for writing and for reading:
//
//   template <> struct SerializationSurrogate<Beehive>
//   {
//       static constexpr std::string_view Name = "Beehive";
//       static constexpr SaveKind Kind = SaveKind::Object;
//       template <class Info> static void Members(Info &info, Beehive &hive)
//       {
//           info.Value("combs", hive.combs);
//           info.TryValue("honey", hive.honey); // files of earlier versions lack it
//       }
//   };
template <class T> struct SerializationSurrogate;

enum class SaveKind
{
	Object,   // referred to, and written once however many share it
	Value,    // stands inside its owner
	Standard, // a list or table of numbers; its name in files is of no account
};

enum class SavePrimitive : std::uint8_t
{
	None = 0,
	Flag = 1,
	Byte = 2,
	Char = 3,
	Decimal = 5,
	Double = 6,
	Int16 = 7,
	Int32 = 8,
	Int64 = 9,
	Int8 = 10,
	Float = 11,
	TimeSpan = 12,
	Date = 13,
	UInt16 = 14,
	UInt32 = 15,
	UInt64 = 16,
	Text = 18,
};

namespace SaveFormat
{

// What stands at the beginning of each part of the file.
enum Record : std::uint8_t
{
	Header = 0,
	ClassAsBefore = 1,
	StandardClassWithoutTypes = 2,
	ClassWithoutTypes = 3,
	StandardClass = 4,
	Class = 5,
	TextRecord = 6,
	GeneralArray = 7,
	TypedPrimitive = 8,
	ReferenceRecord = 9,
	NullRecord = 10,
	End = 11,
	Library = 12,
	FewNulls = 13,
	ManyNulls = 14,
	PrimitiveArray = 15,
	ObjectArray = 16,
	TextArray = 17,
};

// What a member or an element is.
enum Type : std::uint8_t
{
	PrimitiveType = 0,
	TextType = 1,
	ObjectType = 2,
	StandardClassType = 3,
	ClassType = 4,
	ObjectArrayType = 5,
	TextArrayType = 6,
	PrimitiveArrayType = 7,
};

}

namespace Detail
{

template <class T> constexpr SavePrimitive PrimitiveOf()
{
	if constexpr (std::is_enum_v<T>)
		return PrimitiveOf<std::underlying_type_t<T>>();
	else if constexpr (std::is_same_v<T, bool>)
		return SavePrimitive::Flag;
	else if constexpr (std::is_same_v<T, std::uint8_t>)
		return SavePrimitive::Byte;
	else if constexpr (std::is_same_v<T, std::int16_t>)
		return SavePrimitive::Int16;
	else if constexpr (std::is_same_v<T, std::int32_t>)
		return SavePrimitive::Int32;
	else if constexpr (std::is_same_v<T, float>)
		return SavePrimitive::Float;
	else
		return SavePrimitive::None;
}

template <class T> inline constexpr bool isShared = false;
template <class T> inline constexpr bool isShared<std::shared_ptr<T>> = true;

// The names of a list's elements, each of which is a member of its own: "skills_[3]" is the fourth.
class ElementNames
{
public:
	explicit ElementNames(std::string_view list);
	std::string_view operator[](std::size_t index); // holds until the next is asked for

private:
	std::string name;
	std::size_t indexPlace;
};

// Bytes that are put together from very many small pieces. Appending to a std::string is a call into the library for
// each of them; here a number, or a name that the compiler knows, is a comparison and a store.
class SaveBytes
{
public:
	// Numbers as they are; texts with their length before them, seven bits a byte.
	template <class... T> void Put(const T &...values) { (PutOne(values), ...); }
	void Append(const void *more, std::size_t count)
	{
		if (room.size() - size < count)
			Grow(count);
		char *place = room.data() + size;
		size += count;
		std::memcpy(place, more, count);
	}
	void Append(std::string_view more) { Append(more.data(), more.size()); }
	// Puts these in the place of `count` bytes; what stands behind moves up.
	void Replace(std::size_t place, std::size_t count, std::initializer_list<std::string_view> with);
	void Shrink(std::size_t newSize) { size = newSize; }

	std::size_t Size() const { return size; }
	std::string_view From(std::size_t place) const { return {room.data() + place, size - place}; }

private:
	template <class T> void PutOne(const T &number)
	{
		static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
		Append(&number, sizeof number); // all our machines are little-endian
	}
	void PutOne(std::string_view text)
	{
		std::size_t length = text.size();
		for (; length >= 0x80; length >>= 7)
			PutOne(static_cast<std::uint8_t>(length | 0x80));
		PutOne(static_cast<std::uint8_t>(length));
		Append(text);
	}
	void Grow(std::size_t count);

	std::string room;
	std::size_t size = 0; // of the room's part that is in use
};

}

// Writes one object and all that it refers to. The same data always makes the same bytes.
class SaveWriter
{
public:
	template <class T> static std::string Write(T &root) { return std::string(SaveWriter().Make(root)); }

	// For who writes again and again; the bytes hold until the next call. A writer keeps its memory from file to file:
	// getting it anew from the system takes longer than filling it.
	template <class T> std::string_view Make(T &root)
	{
		Begin();
		WriteObject(root, RootId);
		return Finish();
	}

	// The members of one object. What they refer to is written later, and must live until the whole file is made.
	class Members
	{
	public:
		static constexpr bool IsReading = false;

		template <class T> void Value(std::string_view name, T &value)
		{
			constexpr SavePrimitive primitive = Detail::PrimitiveOf<T>();
			if constexpr (primitive != SavePrimitive::None)
			{
				Member(name, SaveFormat::PrimitiveType, primitive);
				writer.bytes.Put(value);
			}
			else if constexpr (std::is_same_v<T, std::string>)
			{
				Member(name, SaveFormat::TextType);
				writer.WriteText(value);
			}
			else if constexpr (Detail::isShared<T>)
			{
				if (value)
					Refer<typename T::element_type>(name, writer.IdOfShared(*value));
				else
					None(name);
			}
			else if constexpr (SerializationSurrogate<T>::Kind == SaveKind::Value)
			{
				Member(name, SaveFormat::ClassType, SerializationSurrogate<T>::Name, LibraryId);
				writer.WriteObject(value, -writer.NextId());
			}
			else
				Refer<T>(name, writer.WriteLater(value));
		}
		// For reading, a member that files may lack.
		template <class T> bool TryValue(std::string_view name, T &value)
		{
			Value(name, value);
			return true;
		}
		template <class List> void List(std::string_view name, List &list)
		{
			std::int32_t size = static_cast<std::int32_t>(list.size());
			Value(std::string(name) + "_Count", size);
			Detail::ElementNames names(name);
			for (std::size_t i = 0; i < list.size(); ++i)
				Value(names[i], const_cast<typename List::value_type &>(*(list.begin() + i)));
		}
		void None(std::string_view name);
		void Numbers(std::string_view name, const std::vector<std::int32_t> &numbers);
		// An array of records of SaveKind::Value.
		template <class T> void Records(std::string_view name, std::vector<T> records)
		{
			const std::string type = std::string(SerializationSurrogate<T>::Name) + "[]";
			const std::int32_t id = writer.NextId();
			Member(name, SaveFormat::ClassType, std::string_view(type), LibraryId);
			writer.bytes.Put(SaveFormat::ReferenceRecord, id);
			writer.pending.push_back(
				[id, records = std::move(records)](SaveWriter &writer) mutable
				{
					writer.BeginRecords(id, SerializationSurrogate<T>::Name, records.size());
					for (T &record : records)
						writer.WriteObject(record, -writer.NextId());
				});
		}

	private:
		friend class SaveWriter;
		explicit Members(SaveWriter &owner);
		Members(const Members &) = delete;

		template <class... T> void Member(std::string_view name, SaveFormat::Type type, T... additions)
		{
			++count;
			writer.names.Put(name);
			writer.types.Put(type);
			writer.additions.Put(additions...);
		}
		template <class T> void Refer(std::string_view name, std::int32_t id)
		{
			using Surrogate = SerializationSurrogate<T>;
			if constexpr (Surrogate::Kind == SaveKind::Standard)
				Member(name, SaveFormat::StandardClassType, Surrogate::Name);
			else
				Member(name, SaveFormat::ClassType, Surrogate::Name, LibraryId);
			writer.bytes.Put(SaveFormat::ReferenceRecord, id);
		}

		SaveWriter &writer;
		std::int32_t count = 0;
		std::size_t start, firstName, firstType, firstAddition; // where the object begins in the writer's bytes
	};

private:
	static constexpr std::int32_t RootId = 1, LibraryId = 2;

	void Begin();
	std::string_view Finish();
	std::int32_t NextId() { return ++lastId; }

	// These give the number by which an object is referred to.
	template <class T> std::int32_t WriteLater(T &object)
	{
		const std::int32_t id = NextId();
		pending.push_back([&object, id](SaveWriter &writer) { writer.WriteObject(object, id); });
		return id;
	}
	template <class T> std::int32_t IdOfShared(T &object)
	{
		const auto [place, isNew] = ids.try_emplace({&object, SerializationSurrogate<T>::Name.data()});
		if (isNew)
			place->second = WriteLater(object);
		return place->second;
	}
	// Nearly every object has the members of the first one of its class, and says only that. So its values go straight
	// into the file, behind such a beginning; the few others get theirs when all their members are known.
	template <class T> void WriteObject(T &object, std::int32_t id)
	{
		using Surrogate = SerializationSurrogate<T>;
		const Layout *first = FindLayout(Surrogate::Name);
		Members members(*this);
		if (first)
			bytes.Put(SaveFormat::ClassAsBefore, id, first->id);
		const std::size_t firstValue = bytes.Size();
		Surrogate::Members(members, object);
		if (!first || !IsAlike(*first, members))
			WriteClass(id, Surrogate::Name, Surrogate::Kind == SaveKind::Standard, members, firstValue);
		names.Shrink(members.firstName);
		types.Shrink(members.firstType);
		additions.Shrink(members.firstAddition);
	}

	struct Key
	{
		const void *object;
		const char *className; // an object and its first member share an address
		bool operator==(const Key &) const = default;
	};
	struct KeyHash
	{
		std::size_t operator()(const Key &key) const noexcept { return std::hash<const void *>()(key.object); }
	};
	struct Layout
	{
		std::string_view className;
		std::string names, types, additions;
		std::int32_t id;
	};

	const Layout *FindLayout(std::string_view className) const;
	bool IsAlike(const Layout &layout, const Members &members) const;
	void WriteClass(std::int32_t id, std::string_view name, bool isStandard, const Members &members,
					std::size_t firstValue);
	void WriteText(const std::string &text);
	void BeginRecords(std::int32_t id, std::string_view className, std::size_t count);

	Detail::SaveBytes bytes;
	// Of the members of the objects that are being written: those of an inner object stand behind its owner's.
	Detail::SaveBytes names, types, additions;
	std::int32_t lastId = LibraryId;
	std::deque<Layout> layouts;                            // the first one of each class, which later objects refer to
	std::deque<std::function<void(SaveWriter &)>> pending; // objects whose numbers are known already
	std::unordered_map<Key, std::int32_t, KeyHash> ids;
	std::unordered_map<std::string, std::int32_t> texts;
};

// Reads a file, however it was made, and then objects out of it, by the names of their members. It remembers its first
// failure and goes on harmlessly: ask once at the end.
class SaveReader
{
	// One place of the file's content, in 16 bytes, since a damaged file may claim many.
	struct Item
	{
		enum class Kind : std::uint8_t
		{
			None,
			Primitive,
			Text,      // place in `texts`
			Reference, // number of an object or text
			Object,    // place in `nodes`
		};
		Kind kind = Kind::None;
		SavePrimitive primitive = SavePrimitive::None;
		std::uint64_t data = 0;
	};
	struct Layout // of a class
	{
		std::string_view name;
		std::vector<std::string_view> members;
		std::unordered_map<std::string_view, std::size_t> places;
		std::vector<std::pair<std::uint8_t, SavePrimitive>> types;
	};
	struct Node // an object, or an array when it has no layout
	{
		const Layout *layout = nullptr;
		std::size_t first = 0, count = 0; // its members or elements, in `values`
	};

public:
	explicit SaveReader(std::string file);

	// Why the file, or what was read from it, is no good; empty when it is.
	const std::string &Failure() const { return failure; }

	// The file's main object, of this class and no other.
	template <class T> void ReadRoot(T &object)
	{
		const Node *node = failure.empty() ? FindObject(root) : nullptr;
		if (node)
			ReadObject(*node, object);
		else
			Fail("it has no main object");
	}

	class Members
	{
	public:
		static constexpr bool IsReading = true;

		template <class T> void Value(std::string_view name, T &value)
		{
			if (!TryValue(name, value))
				reader.Fail(Name(name) + " is missing");
		}
		// Keeps the value, and answers false, when there is no such member.
		template <class T> bool TryValue(std::string_view name, T &value)
		{
			const Item *found = reader.FindMember(node, name);
			if (found && !reader.Read(*found, value))
				reader.Fail(Name(name) + " is of another type");
			return found != nullptr;
		}
		// A count with a member for each element, or a whole list or array. Without either, an empty list.
		template <class List> void List(std::string_view name, List &list)
		{
			std::vector<typename List::value_type> items;
			std::int32_t count = 0;
			if (const auto *found = reader.FindMember(node, std::string(name) + "_Count");
				found && reader.Read(*found, count))
			{
				Detail::ElementNames names(name);
				for (std::int32_t i = 0; i < count && reader.failure.empty(); ++i)
					Value(names[static_cast<std::size_t>(i)], items.emplace_back());
			}
			else if (const Item *whole = reader.FindMember(node, name))
			{
				const std::string before = reader.failure;
				for (const Item &item : reader.ElementsOf(*whole))
					if (!reader.Read(item, items.emplace_back()) || reader.failure != before)
					{
						items.clear(); // of other things
						reader.failure = before;
						break;
					}
			}
			Assign(list, std::move(items));
		}
		void None(std::string_view) {}
		void Numbers(std::string_view name, std::vector<std::int32_t> &numbers);
		template <class T> void Records(std::string_view name, std::vector<T> &records)
		{
			if (const auto *found = reader.FindMember(node, name))
				for (const Item &item : reader.ElementsOf(*found))
					if (!reader.Read(item, records.emplace_back()))
						reader.Fail(Name(name) + " holds other things");
		}
		void Fail(std::string_view reason) { reader.Fail(Name("") + ": " + std::string(reason)); }

	private:
		friend class SaveReader;
		Members(SaveReader &owner, const Node &object) : reader(owner), node(object) {}

		std::string Name(std::string_view member) const;
		template <class T> static void Assign(std::vector<T> &list, std::vector<T> items) { list = std::move(items); }
		template <class List, class T> static void Assign(List &list, std::vector<T> items)
		{
			list.Assign(std::move(items));
		}

		SaveReader &reader;
		const Node &node;
	};

private:
	void Fail(std::string reason);

	// The format.
	void ReadFile();
	Item ReadRecord(int depth);
	Item ReadMember(std::uint8_t type, SavePrimitive primitive, int depth);
	Item ReadPrimitive(SavePrimitive type);
	Item ReadClass(std::uint8_t record, int depth);
	Item ReadArray(std::uint8_t record, int depth);
	SavePrimitive ReadTypeAddition(std::uint8_t type);
	std::string_view ReadText();
	template <class T> T ReadNumber()
	{
		T number{};
		if (const std::string_view raw = Take(sizeof number); !raw.empty())
			std::memcpy(&number, raw.data(), sizeof number);
		return number;
	}
	std::string_view Take(std::size_t size);
	std::optional<std::size_t> Reserve(std::int64_t count);
	void Remember(std::int32_t id, Item item);

	// Its content.
	const Item *Resolve(const Item &value) const;
	const Node *FindObject(const Item &value) const;
	const Item *FindMember(const Node &node, std::string_view name) const;
	std::vector<Item> ElementsOf(const Item &value);
	bool ReadPlain(const Item &value, SavePrimitive primitive, void *target, std::size_t size);
	bool ReadText(const Item &value, std::string &text);
	bool CanReadMore(std::size_t size);
	template <class T> bool Read(const Item &value, T &target)
	{
		constexpr SavePrimitive primitive = Detail::PrimitiveOf<T>();
		if constexpr (primitive != SavePrimitive::None)
			return ReadPlain(value, primitive, &target, sizeof target);
		else if constexpr (std::is_same_v<T, std::string>)
			return ReadText(value, target);
		else if constexpr (Detail::isShared<T>)
		{
			target = std::make_shared<typename T::element_type>();
			return Read(value, *target);
		}
		else if (value.kind == Item::Kind::None) // stays as new
			return true;
		else
		{
			const Node *node = FindObject(value);
			return node && ReadObject(*node, target);
		}
	}
	template <class T> bool ReadObject(const Node &node, T &target)
	{
		using Surrogate = SerializationSurrogate<T>;
		if (!node.layout || !CanReadMore(node.count))
			return false;
		if (Surrogate::Kind == SaveKind::Object && node.layout->name != Surrogate::Name)
		{
			Fail("a " + std::string(node.layout->name) + " stands where a " + std::string(Surrogate::Name) +
				 " belongs");
			return false;
		}
		Members members(*this, node);
		Surrogate::Members(members, target);
		return true;
	}

	std::string bytes;
	std::string_view rest; // what is still to be read
	std::string failure;
	Item root;
	std::deque<Layout> layouts;
	std::unordered_map<std::int32_t, const Layout *> layoutsById;
	std::unordered_map<std::int32_t, Item> objects;
	std::vector<Node> nodes;
	std::vector<Item> values;
	std::vector<std::string_view> texts;
	std::size_t readSize = 0; // of texts and values, again when they are referred to again
};

}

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

// Save files are object graphs in the published MS-NRBF format: classes with named, typed members, arrays and strings,
// which reference each other by id. This file implements the format; the game's records are in SaveRecords.h.
namespace Talvaro
{

// Describes how a class is serialized. One function lists the members for both writing and reading:
//
//   template <> struct SerializationSurrogate<Beehive>
//   {
//       static constexpr std::string_view Name = "Beehive";
//       static constexpr SaveKind Kind = SaveKind::Object;
//       template <class Info> static void Members(Info &info, Beehive &hive)
//       {
//           info.Value("combs", hive.combs);
//           info.TryValue("honey", hive.honey); // missing in older files
//       }
//   };
template <class T> struct SerializationSurrogate;

enum class SaveKind
{
	Object, // reference type: written once, however often it is shared
	Value,  // value type: written inline in its owner
	System, // system collection (list or dictionary); its class name is ignored when reading
};

enum class SavePrimitive : std::uint8_t
{
	None = 0,
	Bool = 1,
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
	String = 18,
};

namespace SaveFormat
{

// The tag byte at the start of each record.
enum Record : std::uint8_t
{
	Header = 0,
	ClassWithId = 1,
	SystemClassWithoutTypes = 2,
	ClassWithoutTypes = 3,
	SystemClass = 4,
	Class = 5,
	StringRecord = 6,
	GeneralArray = 7,
	TypedPrimitive = 8,
	ReferenceRecord = 9,
	NullRecord = 10,
	End = 11,
	Library = 12,
	NullRun8 = 13,
	NullRun32 = 14,
	PrimitiveArray = 15,
	ObjectArray = 16,
	StringArray = 17,
};

// The type tag of a member or array element.
enum Type : std::uint8_t
{
	PrimitiveType = 0,
	StringType = 1,
	ObjectType = 2,
	SystemClassType = 3,
	ClassType = 4,
	ObjectArrayType = 5,
	StringArrayType = 6,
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
		return SavePrimitive::Bool;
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

// Generates the member names of a list's elements: "skills_[0]", "skills_[1]" and so on.
class ElementNames
{
public:
	explicit ElementNames(std::string_view list);
	std::string_view operator[](std::size_t index); // valid until the next call

private:
	std::string name;
	std::size_t indexOffset;
};

// A growable byte buffer for many tiny appends. std::string::append is an out-of-line call; here a fixed-size append
// inlines to a comparison and a store.
class ByteBuffer
{
public:
	// Appends numbers as raw bytes, and strings with a 7-bit varint length prefix.
	template <class... T> void Put(const T &...values) { (PutOne(values), ...); }
	void Append(const void *data, std::size_t count)
	{
		if (storage.size() - size < count)
			Grow(count);
		char *offset = storage.data() + size;
		size += count;
		std::memcpy(offset, data, count);
	}
	void Append(std::string_view data) { Append(data.data(), data.size()); }
	// Replaces `count` bytes at `offset` with `pieces`, shifting the bytes after them.
	void Replace(std::size_t offset, std::size_t count, std::initializer_list<std::string_view> pieces);
	void Truncate(std::size_t newSize) { size = newSize; }

	std::size_t Size() const { return size; }
	std::string_view From(std::size_t offset) const { return {storage.data() + offset, size - offset}; }

private:
	template <class T> void PutOne(const T &number)
	{
		static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
		Append(&number, sizeof number); // all supported platforms are little-endian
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

	std::string storage;
	std::size_t size = 0; // bytes of storage in use
};

}

// Serializes an object graph. The output is deterministic.
class SaveWriter
{
public:
	template <class T> static std::string Write(T &root) { return std::string(SaveWriter().Serialize(root)); }

	// The result is valid until the next call. Reusing a writer reuses its buffers, which matters because allocating
	// them costs more than filling them.
	template <class T> std::string_view Serialize(T &root)
	{
		Begin();
		WriteObject(root, RootId);
		return Finish();
	}

	// Writes one object's members. Referenced objects are written later and must stay alive until the file is complete.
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
				Member(name, SaveFormat::StringType);
				writer.WriteString(value);
			}
			else if constexpr (Detail::isShared<T>)
			{
				if (value)
					WriteReference<typename T::element_type>(name, writer.IdOfShared(*value));
				else
					None(name);
			}
			else if constexpr (SerializationSurrogate<T>::Kind == SaveKind::Value)
			{
				Member(name, SaveFormat::ClassType, SerializationSurrogate<T>::Name, LibraryId);
				writer.WriteObject(value, -writer.NextId());
			}
			else
				WriteReference<T>(name, writer.Enqueue(value));
		}
		// An optional member. Always written; older files may lack it.
		template <class T> bool TryValue(std::string_view name, T &value)
		{
			Value(name, value);
			return true;
		}
		template <class Elements> void List(std::string_view name, Elements &list)
		{
			std::int32_t size = static_cast<std::int32_t>(list.size());
			Value(std::string(name) + "_Count", size);
			Detail::ElementNames names(name);
			for (std::size_t i = 0; i < list.size(); ++i)
				Value(names[i], const_cast<typename Elements::value_type &>(*(list.begin() + i)));
		}
		void None(std::string_view name);
		void Int32Array(std::string_view name, const std::vector<std::int32_t> &numbers);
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

		template <class... T> void Member(std::string_view name, SaveFormat::Type type, T... typeInfos)
		{
			++count;
			writer.names.Put(name);
			writer.types.Put(type);
			writer.typeInfos.Put(typeInfos...);
		}
		template <class T> void WriteReference(std::string_view name, std::int32_t id)
		{
			using Surrogate = SerializationSurrogate<T>;
			if constexpr (Surrogate::Kind == SaveKind::System)
				Member(name, SaveFormat::SystemClassType, Surrogate::Name);
			else
				Member(name, SaveFormat::ClassType, Surrogate::Name, LibraryId);
			writer.bytes.Put(SaveFormat::ReferenceRecord, id);
		}

		SaveWriter &writer;
		std::int32_t count = 0;
		std::size_t start, firstName, firstType, firstTypeInfo; // this object's offsets in the writer's buffers
	};

private:
	static constexpr std::int32_t RootId = 1, LibraryId = 2;

	void Begin();
	std::string_view Finish();
	std::int32_t NextId() { return ++lastId; }

	// These return the object id to use in references.
	template <class T> std::int32_t Enqueue(T &object)
	{
		const std::int32_t id = NextId();
		pending.push_back([&object, id](SaveWriter &writer) { writer.WriteObject(object, id); });
		return id;
	}
	template <class T> std::int32_t IdOfShared(T &object)
	{
		const auto [entry, isNew] = ids.try_emplace({&object, SerializationSurrogate<T>::Name.data()});
		if (isNew)
			entry->second = Enqueue(object);
		return entry->second;
	}
	// Most objects share the layout of the first instance of their class, so write a ClassWithId header optimistically,
	// followed by the values. If the layout turns out to differ, the header is replaced with a full class record.
	template <class T> void WriteObject(T &object, std::int32_t id)
	{
		using Surrogate = SerializationSurrogate<T>;
		const Layout *first = FindLayout(Surrogate::Name);
		Members members(*this);
		if (first)
			bytes.Put(SaveFormat::ClassWithId, id, first->id);
		const std::size_t firstValue = bytes.Size();
		Surrogate::Members(members, object);
		if (!first || !MatchesLayout(*first, members))
			WriteClass(id, Surrogate::Name, Surrogate::Kind == SaveKind::System, members, firstValue);
		names.Truncate(members.firstName);
		types.Truncate(members.firstType);
		typeInfos.Truncate(members.firstTypeInfo);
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
		std::string names, types, typeInfos;
		std::int32_t id;
	};

	const Layout *FindLayout(std::string_view className) const;
	bool MatchesLayout(const Layout &layout, const Members &members) const;
	void WriteClass(std::int32_t id, std::string_view name, bool isSystemClass, const Members &members,
					std::size_t firstValue);
	void WriteString(const std::string &text);
	void BeginRecords(std::int32_t id, std::string_view className, std::size_t count);

	Detail::ByteBuffer bytes;
	// Member metadata of the objects being written, used as stacks: a nested object's entries follow its owner's.
	Detail::ByteBuffer names, types, typeInfos;
	std::int32_t lastId = LibraryId;
	std::deque<Layout> layouts;                            // the first layout of each class, reused by later objects
	std::deque<std::function<void(SaveWriter &)>> pending; // objects that have an id but are not written yet
	std::unordered_map<Key, std::int32_t, KeyHash> ids;
	std::unordered_map<std::string, std::int32_t> strings;
};

// Parses a whole file, then deserializes objects from it by member name. Errors are sticky: after the first one all
// reads are harmless, so check Failure once at the end.
class SaveReader
{
	// One parsed value. Kept to 16 bytes, because a damaged file may declare very many.
	struct Item
	{
		enum class Kind : std::uint8_t
		{
			None,
			Primitive,
			String,    // index into `strings`
			Reference, // id of an object or string
			Object,    // index into `nodes`
		};
		Kind kind = Kind::None;
		SavePrimitive primitive = SavePrimitive::None;
		std::uint64_t data = 0;
	};
	struct Layout // class metadata
	{
		std::string_view name;
		std::vector<std::string_view> members;
		std::unordered_map<std::string_view, std::size_t> memberIndices;
		std::vector<std::pair<std::uint8_t, SavePrimitive>> types;
	};
	struct Node // an object, or an array when it has no layout
	{
		const Layout *layout = nullptr;
		std::size_t first = 0, count = 0; // its members or elements, in `values`
	};

public:
	explicit SaveReader(std::string file);

	// The first error, or an empty string.
	const std::string &Failure() const { return failure; }

	// Reads the root object, which must be of class T.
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
		// Returns false and leaves `value` unchanged if the member is missing.
		template <class T> bool TryValue(std::string_view name, T &value)
		{
			const Item *found = reader.FindMember(node, name);
			if (found && !reader.Read(*found, value))
				reader.Fail(Name(name) + " is of another type");
			return found != nullptr;
		}
		// Accepts a count with one member per element, or a legacy list or array. If both are missing, the list is
		// empty.
		template <class Elements> void List(std::string_view name, Elements &list)
		{
			std::vector<typename Elements::value_type> items;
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
						items.clear(); // wrong element type
						reader.failure = before;
						break;
					}
			}
			Assign(list, std::move(items));
		}
		void None(std::string_view) {}
		void Int32Array(std::string_view name, std::vector<std::int32_t> &numbers);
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

	// Parsing.
	void ReadFile();
	Item ReadRecord(int depth);
	Item ReadMember(std::uint8_t type, SavePrimitive primitive, int depth);
	Item ReadPrimitive(SavePrimitive type);
	Item ReadClass(std::uint8_t record, int depth);
	Item ReadArray(std::uint8_t record, int depth);
	SavePrimitive ReadTypeInfo(std::uint8_t type);
	std::string_view ReadString();
	template <class T> T ReadNumber()
	{
		T number{};
		if (const std::string_view raw = ReadBytes(sizeof number); !raw.empty())
			std::memcpy(&number, raw.data(), sizeof number);
		return number;
	}
	std::string_view ReadBytes(std::size_t size);
	std::optional<std::size_t> Reserve(std::int64_t count);
	void RegisterObject(std::int32_t id, Item item);

	// Deserialization of the parsed values.
	const Item *Resolve(const Item &value) const;
	const Node *FindObject(const Item &value) const;
	const Item *FindMember(const Node &node, std::string_view name) const;
	std::vector<Item> ElementsOf(const Item &value);
	bool CopyPrimitive(const Item &value, SavePrimitive primitive, void *target, std::size_t size);
	bool ReadString(const Item &value, std::string &text);
	bool ConsumeReadBudget(std::size_t size);
	template <class T> bool Read(const Item &value, T &target)
	{
		constexpr SavePrimitive primitive = Detail::PrimitiveOf<T>();
		if constexpr (primitive != SavePrimitive::None)
			return CopyPrimitive(value, primitive, &target, sizeof target);
		else if constexpr (std::is_same_v<T, std::string>)
			return ReadString(value, target);
		else if constexpr (Detail::isShared<T>)
		{
			target = std::make_shared<typename T::element_type>();
			return Read(value, *target);
		}
		else if (value.kind == Item::Kind::None) // null keeps the default value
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
		if (!node.layout || !ConsumeReadBudget(node.count))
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
	std::string_view unread; // input not parsed yet
	std::string failure;
	Item root;
	std::deque<Layout> layouts;
	std::unordered_map<std::int32_t, const Layout *> layoutsById;
	std::unordered_map<std::int32_t, Item> objects;
	std::vector<Node> nodes;
	std::vector<Item> values;
	std::vector<std::string_view> strings;
	std::size_t readSize = 0; // decoded size so far, counting shared values once per reference
};

}

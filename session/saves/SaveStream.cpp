#include "session/saves/SaveStream.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include <fmt/core.h>

namespace Talvaro
{

using namespace SaveFormat;

namespace
{

constexpr std::string_view LibraryName = "Talvaro";
constexpr int MostLevels = 100; // of objects inside each other; those that are referred to are not
constexpr std::size_t FreeRepeats = 16 << 20;

// 0 for those whose length differs.
std::size_t SizeOf(SavePrimitive type)
{
	switch (type)
	{
	case SavePrimitive::Flag:
	case SavePrimitive::Byte:
	case SavePrimitive::Int8:
		return 1;
	case SavePrimitive::Int16:
	case SavePrimitive::UInt16:
		return 2;
	case SavePrimitive::Int32:
	case SavePrimitive::UInt32:
	case SavePrimitive::Float:
		return 4;
	case SavePrimitive::Int64:
	case SavePrimitive::UInt64:
	case SavePrimitive::Double:
	case SavePrimitive::TimeSpan:
	case SavePrimitive::Date:
		return 8;
	default:
		return 0;
	}
}

}

Detail::ElementNames::ElementNames(std::string_view list) : name(std::string(list) + "_["), indexPlace(name.size())
{
	name.resize(indexPlace + 21); // the longest number and its bracket
}

std::string_view Detail::ElementNames::operator[](std::size_t index)
{
	char *end = std::to_chars(&name[indexPlace], &name.back(), index).ptr;
	*end = ']';
	return {name.data(), end + 1};
}

void Detail::SaveBytes::Replace(std::size_t place, std::size_t count, std::initializer_list<std::string_view> with)
{
	std::size_t newCount = 0;
	for (const std::string_view piece : with)
		newCount += piece.size();
	if (room.size() - size < newCount)
		Grow(newCount);
	char *target = room.data() + place;
	std::memmove(target + newCount, target + count, size - place - count);
	for (const std::string_view piece : with)
		target += piece.copy(target, piece.size());
	size = size - count + newCount;
}

void Detail::SaveBytes::Grow(std::size_t count)
{
	room.resize(size + count + 4096); // by pages, since they are zeroed; the string doubles its memory by itself
}

void SaveWriter::Begin()
{
	for (Detail::SaveBytes *part : {&bytes, &names, &types, &additions})
		part->Shrink(0);
	lastId = LibraryId;
	layouts.clear();
	pending.clear();
	ids.clear();
	texts.clear();
	bytes.Put(Header, RootId, std::int32_t{-1}, std::int32_t{1}, std::int32_t{0});
	bytes.Put(Library, LibraryId, LibraryName);
}

std::string_view SaveWriter::Finish()
{
	for (; !pending.empty(); pending.pop_front())
		pending.front()(*this);
	bytes.Put(End);
	return bytes.From(0);
}

const SaveWriter::Layout *SaveWriter::FindLayout(std::string_view className) const
{
	const auto found = std::ranges::find(layouts, className, &Layout::className); // a dozen at most
	return found == layouts.end() ? nullptr : &*found;
}

bool SaveWriter::IsAlike(const Layout &layout, const Members &members) const
{
	return names.From(members.firstName) == layout.names && types.From(members.firstType) == layout.types &&
		   additions.From(members.firstAddition) == layout.additions;
}

void SaveWriter::WriteClass(std::int32_t id, std::string_view name, bool isStandard, const Members &members,
							std::size_t firstValue)
{
	const std::string_view ownNames = names.From(members.firstName), ownTypes = types.From(members.firstType),
						   ownAdditions = additions.From(members.firstAddition);
	if (id != RootId && !FindLayout(name)) // nothing is like the root, whose members are thousands
		layouts.push_back({name, std::string(ownNames), std::string(ownTypes), std::string(ownAdditions), id});
	Detail::SaveBytes head, library;
	head.Put(isStandard ? StandardClass : Class, id, name, members.count);
	if (!isStandard)
		library.Put(LibraryId);
	bytes.Replace(members.start, firstValue - members.start,
				  {head.From(0), ownNames, ownTypes, ownAdditions, library.From(0)});
}

void SaveWriter::WriteText(const std::string &text)
{
	const auto [place, isNew] = texts.try_emplace(text);
	if (isNew)
	{
		place->second = NextId();
		bytes.Put(TextRecord, place->second, std::string_view(text));
	}
	else
		bytes.Put(ReferenceRecord, place->second);
}

void SaveWriter::BeginRecords(std::int32_t id, std::string_view className, std::size_t count)
{
	bytes.Put(GeneralArray, id, std::uint8_t{0}, std::int32_t{1}, static_cast<std::int32_t>(count));
	bytes.Put(SaveFormat::ClassType, className, LibraryId);
}

SaveWriter::Members::Members(SaveWriter &owner)
	: writer(owner), start(owner.bytes.Size()), firstName(owner.names.Size()), firstType(owner.types.Size()),
	  firstAddition(owner.additions.Size())
{
}

void SaveWriter::Members::None(std::string_view name)
{
	Member(name, ObjectType);
	writer.bytes.Put(NullRecord);
}

void SaveWriter::Members::Numbers(std::string_view name, const std::vector<std::int32_t> &numbers)
{
	Member(name, PrimitiveArrayType, SavePrimitive::Int32);
	const std::int32_t id = writer.NextId();
	writer.bytes.Put(ReferenceRecord, id);
	writer.pending.push_back(
		[id, &numbers](SaveWriter &writer)
		{
			writer.bytes.Put(PrimitiveArray, id, static_cast<std::int32_t>(numbers.size()), SavePrimitive::Int32);
			for (const std::int32_t number : numbers)
				writer.bytes.Put(number);
		});
}

SaveReader::SaveReader(std::string file) : bytes(std::move(file)), rest(bytes)
{
	ReadFile();
}

void SaveReader::Fail(std::string reason)
{
	if (!failure.empty())
		return;
	failure = std::move(reason);
	rest = {};
}

std::string_view SaveReader::Take(std::size_t size)
{
	if (rest.size() < size)
	{
		Fail("it ends too early");
		return {};
	}
	const std::string_view taken = rest.substr(0, size);
	rest.remove_prefix(size);
	return taken;
}

std::string_view SaveReader::ReadText()
{
	std::uint64_t size = 0;
	for (int shift = 0; shift < 35; shift += 7)
	{
		const auto part = ReadNumber<std::uint8_t>();
		size |= static_cast<std::uint64_t>(part & 0x7f) << shift;
		if (!(part & 0x80))
			return Take(size);
	}
	Fail("a text has no length");
	return {};
}

// Places in `values`. Each takes a byte of the file at least, apart from absent elements at the end of lists that were
// made to grow, which are fewer than the others.
std::optional<std::size_t> SaveReader::Reserve(std::int64_t count)
{
	const std::size_t first = values.size();
	if (count < 0 || first + static_cast<std::uint64_t>(count) > bytes.size() + 1000)
	{
		Fail(fmt::format("it claims {} elements at once", count));
		return std::nullopt;
	}
	values.resize(first + static_cast<std::size_t>(count));
	return first;
}

void SaveReader::Remember(std::int32_t id, Item item)
{
	if (failure.empty() && !objects.try_emplace(id, item).second)
		Fail(fmt::format("it has two objects {}", id));
}

void SaveReader::ReadFile()
{
	if (bytes.empty() || ReadNumber<std::uint8_t>() != Header)
	{
		Fail("it is no save file");
		return;
	}
	const auto rootId = ReadNumber<std::int32_t>();
	ReadNumber<std::int32_t>();
	if (ReadNumber<std::int32_t>() != 1 || ReadNumber<std::int32_t>() != 0)
		Fail("it is no save file");
	while (failure.empty() && !rest.empty() && static_cast<std::uint8_t>(rest.front()) != End)
		ReadRecord(0);
	Take(1);
	root = {Item::Kind::Reference, SavePrimitive::None, static_cast<std::uint32_t>(rootId)};
}

SaveReader::Item SaveReader::ReadRecord(int depth)
{
	if (depth > MostLevels)
	{
		Fail("its objects stand too deep inside each other");
		return {};
	}
	auto record = ReadNumber<std::uint8_t>();
	while (record == Library && failure.empty())
	{
		ReadNumber<std::int32_t>();
		ReadText();
		if (depth == 0) // stands by itself
			return {};
		record = ReadNumber<std::uint8_t>();
	}
	if (!failure.empty())
		return {};

	switch (record)
	{
	case ClassAsBefore:
	case StandardClass:
	case Class:
		return ReadClass(record, depth);
	case GeneralArray:
	case PrimitiveArray:
	case ObjectArray:
	case TextArray:
		return ReadArray(record, depth);
	case TextRecord:
	{
		const auto id = ReadNumber<std::int32_t>();
		const Item item{Item::Kind::Text, SavePrimitive::None, texts.size()};
		texts.push_back(ReadText());
		Remember(id, item);
		return item;
	}
	case TypedPrimitive:
		return ReadPrimitive(static_cast<SavePrimitive>(ReadNumber<std::uint8_t>()));
	case ReferenceRecord:
		return {Item::Kind::Reference, SavePrimitive::None, ReadNumber<std::uint32_t>()};
	case NullRecord:
		return {};
	case StandardClassWithoutTypes:
	case ClassWithoutTypes:
		Fail("it has a class without types");
		return {};
	default:
		Fail(fmt::format("it has a part of the unknown kind {}", record));
		return {};
	}
}

SaveReader::Item SaveReader::ReadPrimitive(SavePrimitive type)
{
	Item item{Item::Kind::Primitive, type, 0};
	if (const std::size_t size = SizeOf(type))
	{
		if (const std::string_view raw = Take(size); !raw.empty())
			std::memcpy(&item.data, raw.data(), raw.size());
	}
	else if (type == SavePrimitive::Char)
	{
		const auto first = ReadNumber<std::uint8_t>();
		item.data = first;
		for (int i = first >= 0xf0 ? 3 : first >= 0xe0 ? 2 : first >= 0xc0 ? 1 : 0; i > 0; --i)
			item.data = item.data << 8 | ReadNumber<std::uint8_t>();
	}
	else if (type == SavePrimitive::Text || type == SavePrimitive::Decimal)
	{
		item = {type == SavePrimitive::Text ? Item::Kind::Text : Item::Kind::Primitive, type, texts.size()};
		texts.push_back(ReadText());
	}
	else
		Fail(fmt::format("it has a value of the unknown type {}", static_cast<int>(type)));
	return item;
}

// What follows a type byte. Only the type of primitives matters: classes are told by their members.
SavePrimitive SaveReader::ReadTypeAddition(std::uint8_t type)
{
	switch (type)
	{
	case PrimitiveType:
	case PrimitiveArrayType:
		return static_cast<SavePrimitive>(ReadNumber<std::uint8_t>());
	case StandardClassType:
		ReadText();
		break;
	case SaveFormat::ClassType:
		ReadText();
		ReadNumber<std::int32_t>();
		break;
	case TextType:
	case ObjectType:
	case ObjectArrayType:
	case TextArrayType:
		break;
	default:
		Fail(fmt::format("it has a member of the unknown type {}", type));
	}
	return SavePrimitive::None;
}

SaveReader::Item SaveReader::ReadMember(std::uint8_t type, SavePrimitive primitive, int depth)
{
	return type == PrimitiveType ? ReadPrimitive(primitive) : ReadRecord(depth + 1);
}

SaveReader::Item SaveReader::ReadClass(std::uint8_t record, int depth)
{
	const auto id = ReadNumber<std::int32_t>();
	const Layout *layout;
	if (record == ClassAsBefore)
	{
		const auto found = layoutsById.find(ReadNumber<std::int32_t>());
		if (found == layoutsById.end())
		{
			Fail("an object's class is missing");
			return {};
		}
		layout = found->second;
	}
	else
	{
		Layout &made = layouts.emplace_back();
		layout = &made;
		made.name = ReadText();
		const auto count = ReadNumber<std::int32_t>();
		for (std::int32_t i = 0; i < count && failure.empty(); ++i)
		{
			made.members.push_back(ReadText());
			made.places.try_emplace(made.members.back(), made.members.size() - 1);
		}
		for (std::size_t i = 0; i < made.members.size() && failure.empty(); ++i)
			made.types.emplace_back(ReadNumber<std::uint8_t>(), SavePrimitive::None);
		for (auto &[type, primitive] : made.types)
			if (failure.empty())
				primitive = ReadTypeAddition(type);
		if (record == Class)
			ReadNumber<std::int32_t>(); // its library
	}
	layoutsById.try_emplace(id, layout);

	const auto first = Reserve(static_cast<std::int64_t>(layout->members.size()));
	if (!first || !failure.empty())
		return {};
	const Item item{Item::Kind::Object, SavePrimitive::None, nodes.size()};
	nodes.push_back({layout, *first, layout->members.size()});
	Remember(id, item);
	for (std::size_t i = 0; i < layout->types.size() && failure.empty(); ++i)
	{
		const Item value = ReadMember(layout->types[i].first, layout->types[i].second, depth);
		values[*first + i] = value;
	}
	return item;
}

SaveReader::Item SaveReader::ReadArray(std::uint8_t record, int depth)
{
	const auto id = ReadNumber<std::int32_t>();
	std::uint8_t type = record == PrimitiveArray ? PrimitiveType : ObjectType;
	SavePrimitive primitive = SavePrimitive::None;
	std::int64_t count = 1;
	if (record == GeneralArray)
	{
		const auto kind = ReadNumber<std::uint8_t>();
		const auto rank = ReadNumber<std::int32_t>();
		if (kind > 5 || rank < 1 || rank > 32)
			Fail("it has an array of an unknown kind");
		for (std::int32_t i = 0; i < rank && failure.empty(); ++i)
		{
			const auto length = ReadNumber<std::int32_t>();
			count = length < 0 || count > INT32_MAX ? -1 : count * length;
		}
		if (kind >= 3)
			Take(failure.empty() ? 4 * static_cast<std::size_t>(rank) : 0); // where its counting begins
		type = ReadNumber<std::uint8_t>();
		primitive = ReadTypeAddition(type);
	}
	else
	{
		count = ReadNumber<std::int32_t>();
		if (record == PrimitiveArray)
			primitive = static_cast<SavePrimitive>(ReadNumber<std::uint8_t>());
	}

	const auto first = failure.empty() ? Reserve(count) : std::nullopt;
	if (!first)
		return {};
	const Item item{Item::Kind::Object, SavePrimitive::None, nodes.size()};
	nodes.push_back({nullptr, *first, static_cast<std::size_t>(count)});
	Remember(id, item);
	for (std::int64_t i = 0; i < count && failure.empty(); ++i)
	{
		// Absent elements are counted together.
		if (type != PrimitiveType && !rest.empty() && (rest.front() == FewNulls || rest.front() == ManyNulls))
		{
			const std::int64_t nulls = ReadNumber<std::uint8_t>() == FewNulls ? std::int64_t{ReadNumber<std::uint8_t>()}
																			  : ReadNumber<std::int32_t>();
			if (nulls < 1 || nulls > count - i)
				Fail("an array has more elements than places");
			i += nulls - 1;
			continue;
		}
		const Item value = ReadMember(type, primitive, depth);
		values[*first + static_cast<std::size_t>(i)] = value;
	}
	return item;
}

const SaveReader::Item *SaveReader::Resolve(const Item &item) const
{
	if (item.kind != Item::Kind::Reference)
		return &item;
	const auto found = objects.find(static_cast<std::int32_t>(item.data));
	return found == objects.end() ? nullptr : &found->second;
}

const SaveReader::Node *SaveReader::FindObject(const Item &item) const
{
	const Item *found = Resolve(item);
	return found && found->kind == Item::Kind::Object ? &nodes[found->data] : nullptr;
}

const SaveReader::Item *SaveReader::FindMember(const Node &node, std::string_view name) const
{
	const auto found = node.layout->places.find(name);
	return found == node.layout->places.end() ? nullptr : &values[node.first + found->second];
}

// Objects and texts may be referred to any number of times, which a hostile file can use to fill the memory. Equal
// texts are written once, so good files repeat some, too.
bool SaveReader::CanReadMore(std::size_t size)
{
	readSize += size + 1;
	if (readSize <= 4 * bytes.size() + FreeRepeats)
		return true;
	Fail("it refers to the same objects again and again");
	return false;
}

// Those of an array, or of a standard list, which holds one that is mostly longer.
std::vector<SaveReader::Item> SaveReader::ElementsOf(const Item &item)
{
	const Node *node = FindObject(item);
	std::int32_t size = INT32_MAX;
	if (node && node->layout)
	{
		const Item *items = FindMember(*node, "_items"), *used = FindMember(*node, "_size");
		node = items && used && Read(*used, size) ? FindObject(*items) : nullptr;
	}
	if (!node || node->layout || size < 0 || !CanReadMore(node->count))
		return {};
	const auto first = values.begin() + static_cast<std::ptrdiff_t>(node->first);
	return {first, first + static_cast<std::ptrdiff_t>(std::min(node->count, static_cast<std::size_t>(size)))};
}

bool SaveReader::ReadPlain(const Item &value, SavePrimitive primitive, void *target, std::size_t size)
{
	const Item *found = Resolve(value);
	if (!found || found->kind != Item::Kind::Primitive || found->primitive != primitive)
		return false;
	const std::uint64_t data = primitive == SavePrimitive::Flag ? found->data != 0 : found->data;
	std::memcpy(target, &data, size);
	if (float number; primitive == SavePrimitive::Float)
		if (std::memcpy(&number, target, size); !std::isfinite(number))
			std::memset(target, 0, size); // a place or duration that nothing could be done with
	return true;
}

bool SaveReader::ReadText(const Item &value, std::string &text)
{
	const Item *found = Resolve(value);
	if (!found || (found->kind != Item::Kind::Text && found->kind != Item::Kind::None))
		return false;
	text = found->kind == Item::Kind::Text ? texts[found->data] : std::string_view();
	return CanReadMore(text.size());
}

std::string SaveReader::Members::Name(std::string_view member) const
{
	std::string name(node.layout->name);
	return member.empty() ? name : name + "." + std::string(member);
}

void SaveReader::Members::Numbers(std::string_view name, std::vector<std::int32_t> &numbers)
{
	const Item *found = reader.FindMember(node, name);
	if (!found)
	{
		reader.Fail(Name(name) + " is missing");
		return;
	}
	numbers.clear();
	for (const Item &item : reader.ElementsOf(*found))
		if (!reader.Read(item, numbers.emplace_back()))
		{
			reader.Fail(Name(name) + " holds other things");
			return;
		}
}

}

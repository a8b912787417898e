-- The tables of the MMO servers on MariaDB or MySQL. ./run cluster creates missing ones if its user has the CREATE
-- privilege. Otherwise run this once, as an administrator of the database server, in a database created for the game:
--
--   CREATE DATABASE questhall;
--   CREATE USER questhall@localhost IDENTIFIED BY '...';  -- the same password in mySqlConfig.json
--   GRANT SELECT, INSERT, UPDATE, DELETE ON questhall.* TO questhall@localhost;
--   USE questhall;
--
-- Ids and tokens are case-sensitive; names are not. A database created for older servers needs 128 characters
-- in userlogin.password, and the keys below, each named after its first column.

CREATE TABLE IF NOT EXISTS characterattribute (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	idx int NOT NULL,
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	dataId int NOT NULL,
	amount smallint NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS characterbuff (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	type tinyint unsigned NOT NULL,
	dataId int NOT NULL,
	level smallint NOT NULL,
	buffRemainsDuration float NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS characterhotkey (
	id varchar(255) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	hotkeyId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	type tinyint unsigned NOT NULL,
	relateId varchar(100) COLLATE utf8mb4_bin NOT NULL DEFAULT '',
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS characteritem (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	idx int NOT NULL,
	inventoryType tinyint unsigned NOT NULL,
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	dataId int NOT NULL,
	level smallint NOT NULL,
	amount smallint NOT NULL,
	equipSlotIndex tinyint unsigned NOT NULL DEFAULT 0,
	durability float NOT NULL DEFAULT 0,
	exp int NOT NULL DEFAULT 0,
	lockRemainsDuration float NOT NULL DEFAULT 0,
	ammo smallint NOT NULL DEFAULT 0,
	sockets text NOT NULL DEFAULT (''),
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS storageitem (
	id varchar(255) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	idx int NOT NULL,
	storageType tinyint unsigned NOT NULL,
	storageOwnerId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	dataId int NOT NULL,
	level smallint NOT NULL,
	amount smallint NOT NULL,
	durability float NOT NULL DEFAULT 0,
	exp int NOT NULL DEFAULT 0,
	lockRemainsDuration float NOT NULL DEFAULT 0,
	ammo smallint NOT NULL DEFAULT 0,
	sockets text NOT NULL DEFAULT (''),
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (storageType, storageOwnerId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS characterquest (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	idx int NOT NULL,
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	dataId int NOT NULL,
	isComplete boolean NOT NULL DEFAULT 0,
	killedMonsters text NOT NULL DEFAULT (''),
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS characters (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	userId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	dataId int NOT NULL DEFAULT 0,
	entityId int NOT NULL DEFAULT 0,
	factionId int NOT NULL DEFAULT 0,
	characterName varchar(100) NOT NULL UNIQUE,
	level smallint NOT NULL,
	exp int NOT NULL,
	currentHp int NOT NULL,
	currentMp int NOT NULL,
	currentPirodo int NOT NULL,
	currentFood int NOT NULL,
	currentWater int NOT NULL,
	equipWeaponSet tinyint unsigned NOT NULL DEFAULT 0,
	statPoint smallint NOT NULL,
	skillPoint smallint NOT NULL,
	gold int NOT NULL,
	partyId int NOT NULL DEFAULT 0,
	guildId int NOT NULL DEFAULT 0,
	guildRole tinyint unsigned NOT NULL DEFAULT 0,
	sharedGuildExp int NOT NULL DEFAULT 0,
	currentMapName varchar(100) NOT NULL,
	currentPositionX float NOT NULL,
	currentPositionY float NOT NULL,
	currentPositionZ float NOT NULL,
	respawnMapName varchar(100) NOT NULL,
	respawnPositionX float NOT NULL,
	respawnPositionY float NOT NULL,
	respawnPositionZ float NOT NULL,
	mountDataId int NOT NULL DEFAULT 0,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (userId),
	KEY (partyId),
	KEY (guildId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS characterskill (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	idx int NOT NULL,
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	dataId int NOT NULL,
	level smallint NOT NULL,
	coolDownRemainsDuration float NOT NULL DEFAULT 0,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS characterskillusage (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	type tinyint unsigned NOT NULL DEFAULT 0,
	dataId int NOT NULL DEFAULT 0,
	coolDownRemainsDuration float NOT NULL DEFAULT 0,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS charactersummon (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	type tinyint unsigned NOT NULL DEFAULT 0,
	dataId int NOT NULL DEFAULT 0,
	summonRemainsDuration float NOT NULL DEFAULT 0,
	level smallint NOT NULL DEFAULT 0,
	exp int NOT NULL DEFAULT 0,
	currentHp int NOT NULL DEFAULT 0,
	currentMp int NOT NULL DEFAULT 0,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS friend (
	id int NOT NULL AUTO_INCREMENT PRIMARY KEY,
	characterId1 varchar(100) COLLATE utf8mb4_bin NOT NULL,
	characterId2 varchar(100) COLLATE utf8mb4_bin NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (characterId1)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS userlogin (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	username varchar(100) NOT NULL UNIQUE,
	password varchar(128) COLLATE utf8mb4_bin NOT NULL,
	gold int NOT NULL DEFAULT 0,
	cash int NOT NULL DEFAULT 0,
	userLevel tinyint NOT NULL DEFAULT 0,
	email varchar(100) NOT NULL,
	authType tinyint unsigned NOT NULL,
	accessToken varchar(100) COLLATE utf8mb4_bin,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS buildings (
	id varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	parentId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	dataId int NOT NULL,
	currentHp int NOT NULL,
	mapName varchar(100) NOT NULL,
	positionX float NOT NULL,
	positionY float NOT NULL,
	positionZ float NOT NULL,
	rotationX float NOT NULL,
	rotationY float NOT NULL,
	rotationZ float NOT NULL,
	isLocked boolean NOT NULL DEFAULT 0,
	lockPassword varchar(128) COLLATE utf8mb4_bin NOT NULL DEFAULT '',
	creatorId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	creatorName varchar(100) NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	KEY (mapName)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

-- What a fire, field or pen is doing.
CREATE TABLE IF NOT EXISTS buildingprocess (
	buildingId varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	processingTime float NOT NULL,
	farmData varchar(100) COLLATE utf8mb4_bin NOT NULL
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS guild (
	id int NOT NULL AUTO_INCREMENT PRIMARY KEY,
	guildName varchar(100) NOT NULL,
	leaderId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	level smallint NOT NULL DEFAULT 1,
	exp int NOT NULL DEFAULT 0,
	skillPoint smallint NOT NULL DEFAULT 0,
	guildMessage text NOT NULL DEFAULT (''),
	gold int NOT NULL DEFAULT 0
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS guildrole (
	guildId int NOT NULL,
	guildRole tinyint unsigned NOT NULL,
	name varchar(100) NOT NULL,
	canInvite boolean NOT NULL,
	canKick boolean NOT NULL,
	shareExpPercentage tinyint unsigned NOT NULL,
	KEY (guildId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS guildskill (
	guildId int NOT NULL,
	dataId int NOT NULL,
	level smallint NOT NULL,
	KEY (guildId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

CREATE TABLE IF NOT EXISTS party (
	id int NOT NULL AUTO_INCREMENT PRIMARY KEY,
	shareExp boolean NOT NULL,
	shareItem boolean NOT NULL,
	leaderId varchar(100) COLLATE utf8mb4_bin NOT NULL
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

-- The instance that a character was last sent to, which admits nobody else.
CREATE TABLE IF NOT EXISTS characterinstance (
	characterId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	instanceId varchar(100) COLLATE utf8mb4_bin NOT NULL,
	UNIQUE KEY (characterId)
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

-- Which server last took each ownership lock. A server that lost its connection sees here whether another came between.
CREATE TABLE IF NOT EXISTS ownership (
	name varbinary(512) NOT NULL PRIMARY KEY,
	serverId varchar(100) COLLATE utf8mb4_bin NOT NULL
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

-- The number of each server's last save, which tells whether a commit without an answer landed.
CREATE TABLE IF NOT EXISTS serversave (
	serverId varchar(100) COLLATE utf8mb4_bin NOT NULL PRIMARY KEY,
	number bigint NOT NULL,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP
) ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_unicode_520_ci;

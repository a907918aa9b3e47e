/*
 * Writes small object graphs with nrbf::Write and reads them back with nrbf::Read. A type takes
 * part through SavedName, which identifies it in the stream, and AddFields, which binds each
 * member to a saved name. The tests cover a full round trip, reading into a type with other
 * fields, and streams that were cut, extended or overwritten.
 */
#include "data/model/nrbf.h"

#include <gtest/gtest.h>

#include "engine/base/random.h"
#include "engine/objects/fields.h"

namespace warfleet {

namespace {

// The gap between 0 and 5 shows whether a rank is restored by its value or merely by its position.
enum class Rank { Mate, Captain = 5 };

struct Sailor {
  std::string name;
  Rank rank = Rank::Mate;
  // Not among the fields, so it isn't saved; it counts how often the hook below ran on this
  // object.
  int loads = 0;

  static constexpr std::string_view SavedName = "Sailor";
  void AddFields(Fields& fields) {
    fields.Add("name", name);
    fields.Add("rank", rank);
  }
  void OnDeserializedMethod() { ++loads; }
};

struct Ship {
  std::shared_ptr<Sailor> captain;
  std::vector<std::shared_ptr<Sailor>> crew;
  std::map<Rank, std::vector<int>> cabins;
  std::map<std::string, Sailor> guests;
  // One of the two stays unset in MakeShip, to show that a missing list and a present one remain
  // distinct.
  std::optional<std::vector<std::string>> cargo, mail;
  std::optional<Sailor> stowaway;
  std::vector<Sailor> boat;
  int64_t value = 0;
  float speed = 0;
  bool isAfloat = false;

  static constexpr std::string_view SavedName = "Ship";
  void AddFields(Fields& fields) {
    fields.Add("captain", captain);
    fields.Add("crew", crew);
    fields.Add("cabins", cabins);
    fields.Add("guests", guests);
    fields.Add("cargo", cargo);
    fields.Add("mail", mail);
    fields.Add("stowaway", stowaway);
    fields.Add("boat", boat);
    fields.Add("value", value);
    fields.Add("speed", speed);
    fields.Add("isAfloat", isAfloat);
  }
};

// The same ship in a later version of the game.
struct LaterShip {
  int value = 0;
  std::string flag = "none";
  std::vector<std::shared_ptr<Sailor>> crew;

  static constexpr std::string_view SavedName = "Ship";
  void AddFields(Fields& fields) {
    fields.Add("flag", flag);
    fields.Add("crew", crew);
    fields.Add("value", value);
  }
};

Ship MakeShip() {
  Ship ship;
  ship.captain = std::make_shared<Sailor>(Sailor{"Ann", Rank::Captain});
  // The captain is also a member of the crew, which makes two references to one object, and the
  // last place is null. Both have to survive the round trip.
  ship.crew = {std::make_shared<Sailor>(Sailor{"Bo"}), ship.captain, nullptr};
  ship.cabins = {{Rank::Mate, {1, 2}}, {Rank::Captain, {}}};
  ship.guests["Cy"] = {"Cy"};
  ship.cargo = {"tar", "", "tar"};
  ship.boat = {{"Di"}, {"Ed", Rank::Captain}};
  // Needs more than 32 bits, which the next test uses to provoke an error in LaterShip.
  ship.value = 5'000'000'000;
  ship.speed = 12.5f;
  ship.isAfloat = true;
  return ship;
}

}  // namespace

TEST(NrbfTest, WhatWasWrittenComesBack) {
  Ship ship;
  nrbf::Read(nrbf::Write(MakeShip()), ship);
  EXPECT_EQ("Ann", ship.captain->name);
  ASSERT_EQ(3u, ship.crew.size());
  EXPECT_EQ("Bo", ship.crew[0]->name);
  EXPECT_EQ(ship.captain, ship.crew[1]) << "the captain should be read as one object, not as a copy for each reference";
  EXPECT_EQ(nullptr, ship.crew[2]);
  // Two references lead to the captain, but the hook must run once per object, not once per
  // reference.
  EXPECT_EQ(1, ship.captain->loads);
  EXPECT_EQ((std::map<Rank, std::vector<int>>{{Rank::Mate, {1, 2}}, {Rank::Captain, {}}}), ship.cabins);
  EXPECT_EQ("Cy", ship.guests.at("Cy").name);
  EXPECT_EQ((std::vector<std::string>{"tar", "", "tar"}), ship.cargo);
  EXPECT_FALSE(ship.mail);
  EXPECT_FALSE(ship.stowaway);
  EXPECT_EQ(Rank::Captain, ship.boat.at(1).rank);
  EXPECT_EQ(5'000'000'000, ship.value);
  EXPECT_EQ(12.5f, ship.speed);
  EXPECT_TRUE(ship.isAfloat);
}

TEST(NrbfTest, OtherVersionsReadTheFieldsThatTheyKnow) {
  Ship ship = MakeShip();
  // Small enough for LaterShip's int, so this first read succeeds.
  ship.value = 7;
  LaterShip later;
  nrbf::Read(nrbf::Write(ship), later);
  EXPECT_EQ(7, later.value);
  // The stream has no flag, so the member keeps the value it had before reading.
  EXPECT_EQ("none", later.flag);
  EXPECT_EQ("Bo", later.crew.at(0)->name);
  EXPECT_THROW(nrbf::Read(nrbf::Write(MakeShip()), later), nrbf::Error)
      << "5,000,000,000 doesn't fit into the later version's int";
  Sailor sailor;
  EXPECT_THROW(nrbf::Read(nrbf::Write(ship), sailor), nrbf::Error) << "a saved Ship must not be read as a Sailor";
}

TEST(NrbfTest, DamagedStreamsAreRefusedOrReadButNeverDoHarm) {
  const std::string stream = nrbf::Write(MakeShip());
  // Every proper prefix, from the empty one to the one lacking just the last byte, must be
  // refused. Each gets a fresh ship, so nothing is left over from the previous attempt.
  for (size_t length = 0; length < stream.size(); ++length) {
    Ship ship;
    EXPECT_THROW(nrbf::Read(std::string_view(stream).substr(0, length), ship), nrbf::Error) << length;
  }
  Ship whole;
  // Bytes after the end are an error too.
  EXPECT_THROW(nrbf::Read(stream + "x", whole), nrbf::Error);

  // The fixed seed makes a failure repeatable.
  Random random(7);
  for (int i = 0; i < 20000; ++i) {
    std::string damaged = stream;
    // Overwrites one to four bytes at random places, either with any byte value or with one below
    // 20.
    for (int flips = random.Int(1, 4); flips > 0; --flips) {
      damaged[random.Below(static_cast<int>(damaged.size()))] =
          static_cast<char>(random.Below(random.Bool() ? 256 : 20));
    }
    try {
      Ship ship;
      nrbf::Read(damaged, ship);
      // Some damage still gives a readable stream, for instance with another letter in a name.
      // Describe then walks through the whole result, which would touch a badly built object. Only
      // nrbf::Error is caught, so any other exception fails the test.
      nrbf::Describe(&ship, KindOf<Ship>());
    } catch (const nrbf::Error&) {
    }
  }
}

}  // namespace warfleet

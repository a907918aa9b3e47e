// Reads the text in which templates, scenes and tables are written: JSON with comments, bare names and a comma after
// every line. Each value knows its line, so that a fault can be told exactly.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace warfleet {

struct Member;

struct Node {
  enum class Kind { Null, Bool, Number, Text, List, Object };

  Kind kind = Kind::Null;
  int line = 0;
  double number = 0;  // also of a Bool: 0 or 1
  std::string text;
  std::vector<Node> items;
  std::vector<Member> members;

  bool Is(Kind k) const { return kind == k; }
  const Node* Find(std::string_view name) const;
  // "a number", "a text": for messages.
  const char* KindName() const;
};

struct Member {
  std::string name;
  Node value;
};

// A fault in a file: "Defence/Mortar.prefab:7: what is wrong".
class DocumentError : public std::runtime_error {
 public:
  DocumentError(std::string_view file, int line, std::string_view what);
};

Node ReadDocument(std::string_view text, std::string_view file);
std::string ReadWholeFile(const std::string& path);  // throws when it cannot be read

// The closest of the names, when it is close enough to be what was meant; otherwise nothing.
std::string DidYouMean(std::string_view wrong, const std::vector<std::string>& names);

}  // namespace warfleet

// Parses the format of templates, scenes and tables: JSON with comments, unquoted names and trailing commas.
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
  double number = 0;  // the value of a Number; for a Bool, 0 or 1
  std::string text;
  std::vector<Node> items;
  std::vector<Member> members;

  bool Is(Kind k) const { return kind == k; }
  const Node* Find(std::string_view name) const;
  // Returns "a number", "text" and so on, for error messages.
  const char* KindName() const;
};

struct Member {
  std::string name;
  Node value;
};

// An error in a file: "Defence/Mortar.prefab:7: what is wrong".
class DocumentError : public std::runtime_error {
 public:
  DocumentError(std::string_view file, int line, std::string_view what);
};

Node ReadDocument(std::string_view text, std::string_view file);
std::string ReadWholeFile(const std::string& path);  // throws if the file can't be read

// Returns `; did you mean "Mortar"?` with the most similar name, or an empty string if none is similar enough.
std::string DidYouMean(std::string_view wrong, const std::vector<std::string>& names);

}  // namespace warfleet

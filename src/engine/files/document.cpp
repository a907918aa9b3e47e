/*
 * Reads a relaxed form of JSON, with comments, unquoted names, single quotes and trailing commas,
 * into a tree of nodes that remember their lines. One reader walks the text once from front to
 * back: a value calls the object or list reader, which calls back for each value inside. The
 * position and the line number are shared by all steps, so whatever consumes a line break must
 * count it. The first error ends the reading with an exception that names file and line. Apart
 * from this, there are helpers to load a file and to suggest a similar name for a misspelt one.
 */
#include "engine/files/document.h"

#include <charconv>
#include <fstream>
#include <sstream>

#include "engine/base/utf8.h"

namespace warfleet {

DocumentError::DocumentError(std::string_view file, int line, std::string_view what)
    : std::runtime_error(std::string(file) + ":" + std::to_string(line) + ": " + std::string(what)) {}

// Searches the members in file order and returns a pointer into them, so it is valid only while
// they stay unchanged.
const Node* Node::Find(std::string_view name) const {
  for (const auto& [key, value] : members) {
    if (key == name) return &value;
  }
  return nullptr;
}

// The kind's number is the index into the names, so their order must match the enumeration.
const char* Node::KindName() const {
  static constexpr const char* names[] = {"nothing", "true or false", "a number", "text", "a list", "an object"};
  return names[static_cast<int>(kind)];
}

namespace {

// Each level of nesting is a recursive call, so this limit keeps a deeply nested file from
// exhausting the stack.
constexpr int DeepestNesting = 64;

class Reader {
 public:
  Reader(std::string_view text, std::string_view file) : _text(text), _file(file) {}

  Node Document() {
    Node node = Value(0);
    SkipBlanks();
    if (_at < _text.size()) Fail("unexpected text after the end");
    return node;
  }

 private:
  [[noreturn]] void Fail(std::string_view what) const { throw DocumentError(_file, _line, what); }

  // Returns '\0' at the end of the text, so that callers can compare without checking the bounds.
  // Where it matters whether the text has really ended, they check the position.
  char Peek() const { return _at < _text.size() ? _text[_at] : '\0'; }

  void SkipBlanks() {
    while (_at < _text.size()) {
      const char c = _text[_at];
      if (c == '\n') {
        ++_line;
        ++_at;
      } else if (c == ' ' || c == '\t' || c == '\r') {
        ++_at;
      } else if (_text.substr(_at, 2) == "//") {
        while (_at < _text.size() && _text[_at] != '\n') ++_at;
      } else if (_text.substr(_at, 2) == "/*") {
        const size_t end = _text.find("*/", _at + 2);
        if (end == std::string_view::npos) Fail("missing */ at the end of a comment");
        // Counted only once the end is found, so the error above names the line on which the
        // comment starts.
        _line += static_cast<int>(std::count(_text.begin() + _at, _text.begin() + end, '\n'));
        _at = end + 2;
      } else {
        return;
      }
    }
  }

  // Includes '-' and '.' so that a number such as -1.5 is a single word. The cast is needed
  // because std::isalnum is undefined for negative values, which a plain char can have.
  static bool IsWordCharacter(char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '$' || c == '-' || c == '.';
  }

  std::string_view Word() {
    const size_t start = _at;
    while (IsWordCharacter(Peek())) ++_at;
    return _text.substr(start, _at - start);
  }

  unsigned HexCode() {
    unsigned code = 0;
    const std::string_view digits = _text.substr(std::min(_at, _text.size()), 4);
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), code, 16);
    // The conversion stops at the first character that isn't a hexadecimal digit, so comparing the
    // end also rejects codes that are too short.
    if (error != std::errc{} || end != digits.data() + 4) Fail("\\u needs four hexadecimal digits");
    _at += 4;
    return code;
  }

  // Reads the code after \u. A character beyond 0xFFFF is written as a pair of such codes.
  char32_t EscapedCharacter() {
    const char32_t first = HexCode();
    const bool isPair = first >= 0xD800 && first < 0xDC00 && _text.substr(_at, 2) == "\\u";
    if (!isPair) return first;
    _at += 2;
    const char32_t second = HexCode();
    return 0x10000 + ((first - 0xD800) << 10) + (second & 0x3FF);
  }

  // Reads what follows a backslash.
  void Escape(std::string& text) {
    const char c = Peek();
    if (c == '\0') Fail("missing quote at the end of a text");
    ++_at;
    switch (c) {
      case 'n': text += '\n'; break;
      case 't': text += '\t'; break;
      case 'r': text += '\r'; break;
      case 'b': text += '\b'; break;
      case 'f': text += '\f'; break;
      case 'u': utf8::Append(text, EscapedCharacter()); break;
      case '\n': ++_line; break;  // the string continues on the next line
      // Any other character stands for itself, which covers quotes, backslashes and slashes.
      default: text += c;
    }
  }

  bool IsAtQuote() const { return Peek() == '"' || Peek() == '\''; }

  std::string Quoted() {
    const char quote = Peek();
    ++_at;
    std::string text;
    while (Peek() != quote) {
      // A line break must be escaped, so a forgotten quote is reported on its own line instead of
      // swallowing the lines below.
      if (_at >= _text.size() || _text[_at] == '\n') Fail("missing quote at the end of a text");
      const char c = _text[_at];
      ++_at;
      if (c == '\\') {
        Escape(text);
      } else {
        text += c;
      }
    }
    ++_at;
    return text;
  }

  Node Value(int depth) {
    if (depth > DeepestNesting) Fail("nested too deeply");
    SkipBlanks();
    Node node;
    // Taken after the blanks, so it is the line on which the value itself begins.
    node.line = _line;
    if (Peek() == '{') {
      Object(node, depth);
    } else if (Peek() == '[') {
      List(node, depth);
    } else if (IsAtQuote()) {
      node.kind = Node::Kind::Text;
      node.text = Quoted();
    } else {
      Unquoted(node);
    }
    return node;
  }

  void Object(Node& node, int depth) {
    node.kind = Node::Kind::Object;
    ++_at;
    // Skipping blanks before each test for the end also allows a comma after the last member. If
    // the text ends here, MemberName reports the missing brace.
    for (SkipBlanks(); Peek() != '}'; SkipBlanks()) {
      const int line = _line;
      std::string name = MemberName();
      if (node.Find(name)) Fail("\"" + name + "\" appears twice in the same object");
      Node value = Value(depth + 1);
      // A member counts as being on the line of its name, even if its value begins further down.
      value.line = line;
      node.members.push_back({std::move(name), std::move(value)});
      CommaOrEnd('}');
    }
    ++_at;
  }

  // Reads a name and the colon after it.
  std::string MemberName() {
    std::string name = IsAtQuote() ? Quoted() : std::string(Word());
    if (name.empty()) Fail(_at < _text.size() ? "expected a name" : "missing } at the end of an object");
    SkipBlanks();
    if (Peek() != ':') Fail("expected ':' after \"" + name + "\"");
    ++_at;
    return name;
  }

  void List(Node& node, int depth) {
    node.kind = Node::Kind::List;
    ++_at;
    for (SkipBlanks(); Peek() != ']'; SkipBlanks()) {
      node.items.push_back(Value(depth + 1));
      CommaOrEnd(']');
    }
    ++_at;
  }

  // Consumes a comma but leaves the closing character to the caller's loop, which tests for it
  // next.
  void CommaOrEnd(char end) {
    SkipBlanks();
    if (Peek() == ',') {
      ++_at;
    } else if (Peek() != end) {
      Fail(_at < _text.size() ? "expected a comma" : "the file ends too early");
    }
  }

  void Unquoted(Node& node) {
    if (Peek() == '+') ++_at;  // std::from_chars doesn't accept it
    const std::string_view word = Word();
    if (word.empty()) Fail(_at < _text.size() ? "expected a value" : "the file ends too early");
    // Leaves the node as Value created it.
    if (word == "null") return;
    if (word == "true" || word == "false") {
      node.kind = Node::Kind::Bool;
      node.number = word == "true";
      return;
    }
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), node.number);
    // The whole word must be used up; otherwise 12abc would pass as 12.
    if (error != std::errc{} || end != word.data() + word.size()) {
      Fail("\"" + std::string(word) + "\" is not a number; text needs quotes");
    }
    node.kind = Node::Kind::Number;
  }

  std::string_view _text;
  std::string_view _file;
  size_t _at = 0;
  int _line = 1;
};

// Counts the letters to insert, remove or replace to turn one text into the other, ignoring case:
// "color" and "Colour" are 1 apart. A single row of the usual table is enough, as each cell needs
// only its left, upper and upper left neighbours.
int EditDistance(std::string_view a, std::string_view b) {
  const auto lower = [](unsigned char letter) { return std::tolower(letter); };
  std::vector<int> row(b.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (size_t i = 1; i <= a.size(); ++i) {
    int diagonal = row[0];
    row[0] = static_cast<int>(i);
    for (size_t j = 1; j <= b.size(); ++j) {
      const bool isSame = lower(a[i - 1]) == lower(b[j - 1]);
      const int replaced = diagonal + (isSame ? 0 : 1);
      const int removed = row[j] + 1;
      const int inserted = row[j - 1] + 1;
      // Saves the value of the previous row before it is overwritten; the next column needs it as
      // its upper left neighbour.
      diagonal = row[j];
      row[j] = std::min({removed, inserted, replaced});
    }
  }
  return row.back();
}

}  // namespace

Node ReadDocument(std::string_view text, std::string_view file) { return Reader(text, file).Document(); }

std::string ReadWholeFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("cannot read " + path);
  std::ostringstream text;
  // Streaming an empty buffer would set the fail bit of `text`, and an empty file would be
  // reported as unreadable.
  if (file.peek() != std::ifstream::traits_type::eof()) text << file.rdbuf();
  if (file.bad() || text.fail()) throw std::runtime_error("cannot read " + path);
  return std::move(text).str();
}

// Returns an ending for an error message, or an empty text if no name is close enough.
std::string DidYouMean(std::string_view wrong, const std::vector<std::string>& names) {
  // Allows two changes for short words and a third of the length for longer ones: 2 for 5 letters,
  // 4 for 12.
  const int maxDistance = static_cast<int>(std::max<size_t>(2, wrong.size() / 3));
  const auto distance = [&](const std::string& name) { return EditDistance(wrong, name); };
  const auto closest = std::ranges::min_element(names, {}, distance);
  // The test for the end must come first, as there is nothing to dereference if `names` is empty.
  const bool isClose = closest != names.end() && distance(*closest) <= maxDistance;
  return isClose ? "; did you mean \"" + *closest + "\"?" : "";
}

}  // namespace warfleet

#pragma once
#include <map>
#include <set>

#include "script/GNode.h"
#include "script/Lex.h"

class DY;

// The parser of scripts, and one parsed class: its methods and fields as syntax trees. A class has two sides,
// each a GenTree: the instances' and the static one, which belongs to the object that holds the static
// members.
class GenTree : public Counted {
 public:
  std::string name;
  std::string Package;
  std::string baseClass;        // after "extends"; empty when there is none
  bool callSuper = false;       // the constructor calls super(...) itself
  Value API = Value::object();  // imported classes by their short names
  std::set<std::string> imports;
  std::map<std::string, Ref<GNode>, std::less<>> motheds;
  std::map<std::string, Ref<GNode>, std::less<>> fields;
  std::vector<std::string> fieldOrder;  // as declared, which is the order of initialisation

  // Parses a source and registers its class on both sides. Throws ScriptError; then nothing is registered.
  static Ref<GenTree> create(std::string_view source);
  // Whether the class is registered, after looking for its signed file.
  static bool hasScript(const std::string& name);
  // What was read of the class, with the trees of its members; for whoever looks for a fault in a script.
  std::string toString() const;

  static std::map<std::string, Ref<GenTree>, std::less<>> Branch;   // the instances' side of each class
  static std::map<std::string, Ref<DY>, std::less<>> staticBranch;  // its static members

  // Parse a fragment into this class: functions become its methods, variables its fields.
  Ref<GNode> declares(Lex lex);  // all of it; gives the statements
  Ref<GNode> declare(Lex lex);   // one function, variable or statement

 private:
  static constexpr int deepestNesting = 200;
  struct Nesting;

  void parse(std::string_view source);
  void start(Lex lex);
  const Token& look(size_t ahead) const;
  void nextToken();
  std::string match(TokenType type, std::string_view word = {});
  bool take(TokenType type, std::string_view word = {});
  bool takeKeyword(std::string_view word) { return take(TokenType::keyword, word); }
  bool isKeyword(std::string_view word) const { return tok_->is(TokenType::keyword, word); }
  Ref<GNode> node(GNodeType type, const Ref<GNode>& first = {});
  Ref<GNode> named(GNodeType type);  // the word has to be a name
  [[noreturn]] void error() const;

  void classDeclaration();
  std::string import();
  Ref<GNode> functionDeclaration();
  Ref<GNode> variableDeclaration();
  Ref<GNode> block();
  Ref<GNode> statement();
  Ref<GNode> keywordStatement();
  Ref<GNode> ifStatement();
  Ref<GNode> forStatement();
  Ref<GNode> tryStatement();
  Ref<GNode> switchStatement();
  std::string dottedName();
  std::string optionalType(std::string otherwise);

  Ref<GNode> EXP();
  Ref<GNode> inParentheses();
  Ref<GNode> EXPList();
  Ref<GNode> Term();
  Ref<GNode> MopFactor(int priority);
  Ref<GNode> gene();
  Ref<GNode> IDENT();

  void addField(Ref<GNode> node);

  std::vector<Token> words_;
  std::vector<std::string> lines_;
  size_t index_ = 0;
  const Token* tok_ = nullptr;
  int depth_ = 0;
  bool superCalled_ = false;
};

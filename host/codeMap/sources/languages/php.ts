/*
 * Describes how PHP files are read. Two kinds of import meet here: `use` clauses lead to a
 * namespace, while `require` and `include` lead to a single file. The finder tells them apart by
 * `isPackage`, which only the first kind sets.
 */
import { posix } from "node:path";
import { childrenOf, firstOf, importOfName, type Language } from "./language";

export const php: Language = {
  family: "php",
  extensions: ["php"],
  grammar: "php",
  query: `
    (namespace_definition name: (_) @package)
    [(namespace_use_clause) (require_expression) (require_once_expression) (include_expression) (include_once_expression)] @import
    (function_definition name: (_) @name) @define.function
    (method_declaration name: (_) @name) @define.method
    (class_declaration name: (_) @name) @define.class
    (interface_declaration name: (_) @name) @define.class
    (trait_declaration name: (_) @name) @define.class
    (function_call_expression function: (name) @use.calls)
    (scoped_call_expression scope: [(name) (relative_scope)] @receiver name: (name) @use.calls)
    (member_call_expression object: (variable_name) @receiver name: (name) @use.calls)
    (object_creation_expression (name) @use.uses-class)
    (base_clause (name) @use.uses-class)
    (class_interface_clause (name) @use.uses-class)
    (named_type (name) @use.mentions)
  `,
  readImport(node) {
    if (node.type !== "namespace_use_clause") {
      // Takes the quoted part that ends in `.php`, so `__DIR__ . '/lib/a.php'` leads to
      // `lib/a.php` beside this file. A path without such a part gives no import.
      const file = /["']([^"']+\.php)["']/.exec(node.text)?.[1];
      return file ? [{ from: `./${file}`, all: true, isReexport: true }] : [];
    }
    // `function A\f as g` gives the name `A\f` and the alias `g`; a leading backslash is dropped.
    const [, name, alias] = /^(?:(?:function|const)\s+)?\\?(\S*)(?:\s+as\s+(\w+))?/.exec(node.text) ?? [];
    // In `use A\{B, C}` the prefix `A` stands two levels above each clause, and `B` becomes `A\B`.
    const group = childrenOf(node.parent?.parent).find(({ type }) => type === "namespace_name");
    const isInGroup = group && node.parent?.type === "namespace_use_group";
    return [importOfName(isInGroup ? `${group.text}\\${name}` : name, "\\", alias)];
  },
  createFinder:
    (project) =>
    ({ from, isPackage }, path) =>
      isPackage ? project.inPackage("php", from) : firstOf(project, [posix.join(path, "..", from)]),
};

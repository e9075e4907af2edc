/*
 * Describes how C and C++ files are read, both with the C++ grammar. Only includes in quotes are
 * captured; those in angle brackets are another node type and give no import.
 */
import { posix } from "node:path";
import { type Language, unquoted } from "./language";

export const c: Language = {
  family: "c",
  extensions: ["c", "h", "cc", "cpp", "cxx", "hh", "hpp", "hxx"],
  grammar: "cpp",
  query: `
    (preproc_include path: (string_literal) @import)
    (function_definition declarator: [
      (function_declarator declarator: [(identifier) @name (field_identifier) @name (qualified_identifier name: (identifier) @name)])
      (pointer_declarator (function_declarator declarator: (identifier) @name))]) @define.function
    (declaration declarator: [
      (function_declarator declarator: (identifier) @name)
      (pointer_declarator (function_declarator declarator: (identifier) @name))]) @define.function
    (class_specifier name: (_) @name body: (_)) @define.class
    (struct_specifier name: (_) @name body: (_)) @define.class
    (call_expression function: [(identifier) @use.calls (qualified_identifier name: (identifier) @use.calls)])
    (new_expression type: (type_identifier) @use.uses-class)
    (base_class_clause (type_identifier) @use.uses-class)
  `,
  // An include brings in the whole text of the header, so all its names are imported and passed on
  // to whoever includes this file.
  readImport: ({ text }) => [{ from: unquoted(text), all: true, isReexport: true }],
  createFinder:
    (project) =>
    ({ from }, path) => {
      // In `src/a/x.c`, `../b/y.h` becomes `src/b/y.h`. If that file isn't in the project, the
      // nearest path with this ending is taken.
      const beside = posix.join(path, "..", from);
      return project.has(beside) ? [beside] : project.endingWith(from, path);
    },
};

/*
 * Describes how Java files are read. Files are grouped by their `package` line, and an import
 * leads to the files of the package it names.
 */
import { importOfName, type Language } from "./language";

export const java: Language = {
  family: "java",
  extensions: ["java"],
  grammar: "java",
  query: `
    (package_declaration [(identifier) (scoped_identifier)] @package)
    (import_declaration) @import
    (class_declaration name: (_) @name) @define.class
    (interface_declaration name: (_) @name) @define.class
    (enum_declaration name: (_) @name) @define.class
    (record_declaration name: (_) @name) @define.class
    (method_declaration name: (_) @name) @define.method
    (method_invocation !object name: (_) @use.calls)
    (method_invocation object: [(identifier) (this)] @receiver name: (_) @use.calls)
    (object_creation_expression type: [(type_identifier) @use.uses-class (generic_type (type_identifier) @use.uses-class)])
    (superclass (type_identifier) @use.uses-class)
    (type_list (type_identifier) @use.uses-class)
    (type_identifier) @use.mentions
  `,
  callsMethodsBare: true,
  readImport({ text }) {
    const [, isStatic, name = ""] = /^import\s+(static\s+)?([^\s;]+)/.exec(text) ?? [];
    // A static import ends in a member, which is cut off: `a.b.C.max` and `a.b.C.*` both import
    // the class `C` from `a.b`.
    if (isStatic) return [importOfName(name.slice(0, name.lastIndexOf(".")), ".")];
    // `a.b.*` imports all names of the package `a.b`, while `a.b.C` imports just `C` from it.
    return [
      name.endsWith(".*") ? { from: name.slice(0, -2), all: true, isPackage: true } : importOfName(name, "."),
    ];
  },
  createFinder:
    (project) =>
    ({ from }) =>
      project.inPackage("java", from),
};

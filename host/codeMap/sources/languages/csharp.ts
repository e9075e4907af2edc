/*
 * Describes how C# files are read. Files are grouped by the namespace they declare, and a `using`
 * leads to the files of the namespace it names.
 */
import { importOfName, type Language } from "./language";

export const csharp: Language = {
  family: "csharp",
  extensions: ["cs"],
  grammar: "c-sharp",
  query: `
    (namespace_declaration name: (_) @package)
    (file_scoped_namespace_declaration name: (_) @package)
    (using_directive) @import
    (class_declaration name: (_) @name) @define.class
    (interface_declaration name: (_) @name) @define.class
    (struct_declaration name: (_) @name) @define.class
    (enum_declaration name: (_) @name) @define.class
    (record_declaration name: (_) @name) @define.class
    (method_declaration name: (_) @name) @define.method
    (invocation_expression function: (identifier) @use.calls)
    (invocation_expression function: (member_access_expression expression: (identifier) @receiver name: (_) @use.calls))
    (object_creation_expression type: (identifier) @use.uses-class)
    (base_list (identifier) @use.uses-class)
    (parameter type: (identifier) @use.mentions)
    (variable_declaration type: (identifier) @use.mentions)
    (property_declaration type: (identifier) @use.mentions)
  `,
  callsMethodsBare: true,
  readImport({ text }) {
    // The pattern isn't tied to the start of the text, so `global using` matches as well.
    const [, isStatic, alias, from = ""] = /using\s+(static\s+)?(?:(\w+)\s*=\s*)?([\w.]+)/.exec(text) ?? [];
    // `using A.B;` imports all of `A.B`. With `static` or an alias the last part is a type: `using
    // J = A.B.Json;` imports `Json` from `A.B` under the local name `J`.
    return [isStatic || alias ? importOfName(from, ".", alias) : { from, all: true, isPackage: true }];
  },
  createFinder:
    (project) =>
    ({ from }) =>
      project.inPackage("csharp", from),
};

/*
 * Describes how TypeScript and JavaScript files are read. Static imports, re-exports, `import()`
 * and `require` all end up in the same `Import` form, and a module resolver then finds the file
 * for each. The second language differs only in its grammar, its extensions and the query patterns
 * for JSX elements.
 */
import { createRequire } from "node:module";
import { join, relative, sep } from "node:path";
import type { Node } from "@vscode/tree-sitter-wasm";
import type { Import } from "../facts";
import { childrenOf, field, type Language, unquoted } from "./language";

const query = `
  (import_statement source: (_)) @import
  (export_statement source: (_)) @import
  (call_expression function: (import) arguments: (arguments . (string))) @import
  ((call_expression function: (identifier) @_f arguments: (arguments . (string))) @import (#eq? @_f "require"))
  (function_declaration name: (_) @name) @define.function
  (generator_function_declaration name: (_) @name) @define.function
  (method_definition name: (_) @name) @define.method
  (class_declaration name: (_) @name) @define.class
  (abstract_class_declaration name: (_) @name) @define.class
  (interface_declaration name: (_) @name) @define.class
  (type_alias_declaration name: (_) @name) @define.value
  (enum_declaration name: (_) @name) @define.value
  (variable_declarator name: (identifier) @name value: [(arrow_function) (function_expression)]) @define.function
  (export_statement (lexical_declaration (variable_declarator name: (identifier) @name) @define.value))
  (export_statement "default" @name [(function_declaration) (class_declaration) (arrow_function) (identifier)] @define.value)
  (call_expression function: (identifier) @use.calls)
  (call_expression function: (member_expression object: [(identifier) (this)] @receiver property: (_) @use.calls))
  (new_expression constructor: (identifier) @use.uses-class)
  (extends_clause value: (identifier) @use.uses-class)
  (implements_clause (type_identifier) @use.uses-class)
`;

function readImport(node: Node): Import[] {
  if (node.type === "call_expression") return [readRequire(node)];
  const imported: Import = { from: unquoted(field(node, "source")), names: [] };
  if (node.type === "export_statement") {
    imported.isReexport = true;
    // The star is an unnamed token, so `children` is searched instead of the named ones. In
    // `export * as ns` it lies one level deeper and doesn't count here.
    imported.all = node.children.some((child) => child?.type === "*");
  }
  // An import wraps its parts in an `import_clause`, but an export holds them directly; this
  // brings both to the same level.
  const parts = childrenOf(node).flatMap((part) =>
    part.type === "import_clause" ? childrenOf(part) : [part],
  );
  for (const part of parts) {
    // The query notes a default export as a definition named `default`, which this name matches.
    if (part.type === "identifier") imported.names?.push([part.text, "default"]);
    else if (part.type.startsWith("namespace_")) imported.alias = part.lastNamedChild?.text;
    else if (part.type === "named_imports" || part.type === "export_clause")
      for (const specifier of childrenOf(part)) {
        const name = field(specifier, "name");
        // `{ a as b }` gives `["b", "a"]`: the name used from now on comes first, then the name in
        // the other module.
        if (name) imported.names?.push([field(specifier, "alias") ?? name, name]);
      }
  }
  return [imported];
}

function readRequire(call: Node): Import {
  const from = unquoted(call.childForFieldName("arguments")?.firstNamedChild?.text);
  // In `const m = await import("./x")` the `await` stands between the call and the variable, so it
  // is stepped over.
  const holder = call.parent?.type === "await_expression" ? call.parent.parent : call.parent;
  const variable = holder?.type === "variable_declarator" ? holder.childForFieldName("name") : null;
  // A call whose result isn't stored in a variable still gives an import, but with an undefined
  // alias.
  if (variable?.type !== "object_pattern") return { from, alias: variable?.text };
  // `const { a: b } = require("./x")` gives `["b", "a"]`. The short form `{ a }` has no key or
  // value field, so its text serves as both.
  return {
    from,
    names: childrenOf(variable).map((part) => [
      field(part, "value") ?? part.text,
      field(part, "key") ?? part.text,
    ]),
  };
}

export const typescript: Language = {
  family: "typescript",
  extensions: ["ts", "mts", "cts"],
  grammar: "typescript",
  query,
  readImport,
  // `has` is called apart from its object, so it mustn't rely on `this`.
  createFinder({ root, has }) {
    // Loaded only when a finder is made, so reading files works without the resolver.
    const { ResolverFactory }: typeof import("oxc-resolver") = createRequire(import.meta.url)("oxc-resolver");
    // The aliases let `./a.js` in an import lead to `a.ts`, as TypeScript sources often name the
    // compiled file.
    const options = {
      extensions: [".ts", ".tsx", ".js", ".jsx", ".mjs", ".cjs", ".d.ts"],
      extensionAlias: { ".js": [".ts", ".tsx", ".js"], ".mjs": [".mts", ".mjs"], ".cjs": [".cts", ".cjs"] },
      conditionNames: ["import", "require", "node"],
    };
    const configured = new ResolverFactory({ ...options, tsconfig: "auto" });
    // Used if `configured` can't read the tsconfig, for example because it extends a missing package.
    const plain = new ResolverFactory(options);
    return ({ from }, path) => {
      const file = join(root, path);
      const found = configured.resolveFileSync(file, from).path ?? plain.resolveFileSync(file, from).path;
      // Paths must have "/" on every platform to match the project's own; files that the project
      // doesn't list are dropped.
      return found ? [relative(root, found).replaceAll(sep, "/")].filter(has) : [];
    };
  },
};

/** This TypeScript grammar can also parse JavaScript. */
export const tsx: Language = {
  ...typescript,
  extensions: ["tsx", "js", "jsx", "mjs", "cjs"],
  grammar: "tsx",
  query: `${query}
    ((jsx_opening_element name: (identifier) @use.calls) (#match? @use.calls "^[A-Z]"))
    ((jsx_self_closing_element name: (identifier) @use.calls) (#match? @use.calls "^[A-Z]"))
  `,
};

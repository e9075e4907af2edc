/*
 * Describes how Rust files are read, and follows module paths to files. An import keeps its path
 * as written, with `crate`, `self` and `super`; the finder then walks it part by part from the
 * importing file's own module.
 */
import { posix } from "node:path";
import type { Node } from "@vscode/tree-sitter-wasm";
import type { Import } from "../facts";
import { childrenOf, field, firstOf, type Language } from "./language";

/**
 * Flattens nested `use` trees, with `before` holding the path so far. `use a::{b, c::d as e}`
 * gives `b` from `a`, and `d` from `a::c` under the local name `e`.
 */
function readUse(node: Node | null, before: string[]): Import[] {
  if (!node) return [];
  if (node.type === "use_list") return childrenOf(node).flatMap((part) => readUse(part, before));
  if (node.type === "scoped_use_list")
    return readUse(node.childForFieldName("list"), [...before, ...(field(node, "path")?.split("::") ?? [])]);
  const written = node.type === "use_as_clause" ? (field(node, "path") ?? "") : node.text;
  // Within braces, `self` stands for the path before them, so it adds no part.
  const parts = [...before, ...(written === "self" ? [] : written.split("::"))];
  const name = parts.at(-1) ?? "";
  const from = parts.slice(0, -1).join("::");
  if (name === "*") return [{ from, all: true, isReexport: true }];
  const local = field(node, "alias") ?? name;
  // In `use a::b`, `b` can be an item of the module `a`, or a module itself. Both possibilities are returned.
  return [
    { from, names: [[local, name]], isReexport: true, isPackage: true },
    { from: parts.join("::"), alias: local },
  ];
}

export const rust: Language = {
  family: "rust",
  extensions: ["rs"],
  grammar: "rust",
  query: `
    [(use_declaration) (mod_item !body)] @import
    (call_expression function: (scoped_identifier path: (scoped_identifier) @import))
    (function_item name: (_) @name) @define.function
    (struct_item name: (_) @name) @define.class
    (enum_item name: (_) @name) @define.class
    (trait_item name: (_) @name) @define.class
    (type_item name: (_) @name) @define.value
    (const_item name: (_) @name) @define.value
    (call_expression function: (identifier) @use.calls)
    (call_expression function: (scoped_identifier path: (_) @receiver name: (_) @use.calls))
    (call_expression function: (field_expression value: (self) @receiver field: (_) @use.calls))
    (struct_expression name: (type_identifier) @use.uses-class)
    (impl_item trait: (type_identifier) @use.uses-class)
  `,
  readImport(node) {
    if (node.type === "use_declaration") return readUse(node.childForFieldName("argument"), []);
    // For a call such as `a::b::f()` the captured node is `a::b`. It becomes the alias too, and so
    // equals the receiver noted for that call.
    const name = node.type === "mod_item" ? (field(node, "name") ?? "") : node.text;
    return [{ from: name, alias: name }];
  },
  createFinder(project) {
    const fileOf = (place: string) =>
      firstOf(project, [
        `${place}.rs`,
        ...["mod.rs", "lib.rs", "main.rs"].map((name) => posix.join(place, name)),
      ]);
    const isCrate = (place: string) =>
      ["lib.rs", "main.rs"].some((name) => project.has(posix.join(place, name)));
    return ({ from }, path) => {
      // A module's children lie in the folder named after it, so `src/a/b.rs` starts at `src/a/b`,
      // but `src/a/mod.rs` at `src/a`.
      let place = /(^|\/)(mod|lib|main)\.rs$/.test(path) ? posix.dirname(path) : path.slice(0, -3);
      for (const part of from.split("::")) {
        if (part === "crate")
          while (place !== "." && !place.startsWith("..") && !isCrate(place)) place = posix.dirname(place);
        else if (part !== "self") place = posix.join(place, part === "super" ? ".." : part);
      }
      return fileOf(place);
    };
  },
};

import { posix } from "node:path";
import type { Import } from "../facts";
import { childrenOf, field, firstOf, type Language } from "./language";

export const python: Language = {
  family: "python",
  extensions: ["py", "pyi"],
  grammar: "python",
  query: `
    [(import_statement) (import_from_statement)] @import
    (function_definition name: (_) @name) @define.function
    (class_definition name: (_) @name) @define.class
    (call function: (identifier) @use.calls)
    (call function: (attribute object: [(identifier) (attribute)] @receiver attribute: (_) @use.calls))
    (class_definition superclasses: (argument_list (identifier) @use.uses-class))
  `,
  readImport(node) {
    const names = node.childrenForFieldName("name").flatMap((part): [string, string][] => {
      const name = part && (field(part, "name") ?? part.text);
      return name ? [[field(part, "alias") ?? name, name]] : [];
    });
    const from = field(node, "module_name");
    if (from === undefined) return names.map(([alias, from]) => ({ from, alias }));
    const all = childrenOf(node).some(({ type }) => type === "wildcard_import");
    // Each imported name may itself be a module.
    const modules = names.map(
      ([alias, name]): Import => ({ from: from + (from.endsWith(".") ? "" : ".") + name, alias }),
    );
    return [{ from, names, all, isReexport: true }, ...modules];
  },
  createFinder:
    (project) =>
    ({ from }, path) => {
      const [, dots, name] = /^(\.*)(.*)$/s.exec(from) ?? [];
      const roots = dots ? [posix.join(path, "../".repeat(dots.length))] : ["src"];
      // Python looks for an imported module in the folder that contains the outermost package, and in the folder of the
      // started script. We don't know this script, so every folder above the file that isn't a package is tried.
      for (let folder = path; !dots && folder !== "."; ) {
        folder = posix.dirname(folder);
        if (!project.has(posix.join(folder, "__init__.py"))) roots.push(folder);
      }
      const places = roots.map((root) => posix.join(root, name.replaceAll(".", "/")));
      return firstOf(
        project,
        places.flatMap((place) => [`${place}.py`, posix.join(place, "__init__.py")]),
      );
    },
};

/*
 * Describes how Go files are read. A package is named by its folder, so the finder must turn an
 * import path into a folder of the project. It does this with the nearest `go.mod` at or above the
 * importing file; imports that aren't below that module's name lead nowhere.
 */
import { lstatSync, readFileSync } from "node:fs";
import { join, posix } from "node:path";
import { field, type Language, unquoted } from "./language";

export const go: Language = {
  family: "go",
  extensions: ["go"],
  grammar: "go",
  query: `
    (import_spec) @import
    (function_declaration name: (_) @name) @define.function
    (method_declaration name: (_) @name) @define.method
    (type_spec name: (_) @name) @define.class
    (source_file (const_declaration (const_spec name: (_) @name) @define.value))
    (source_file (var_declaration (var_spec name: (_) @name) @define.value))
    (call_expression function: (identifier) @use.calls)
    (call_expression function: (selector_expression operand: (identifier) @receiver field: (_) @use.calls))
    (composite_literal type: (type_identifier) @use.uses-class)
    (composite_literal type: (qualified_type package: (_) @receiver name: (_) @use.uses-class))
    (qualified_type package: (_) @receiver name: (_) @use.mentions)
    (selector_expression operand: (identifier) @receiver field: (_) @use.mentions)
  `,
  packageOf: posix.dirname,
  readImport(node) {
    const from = unquoted(field(node, "path"));
    // Without a name of its own, `a/b` is used as `b`. The name `.` imports everything for use
    // without a receiver.
    const alias = field(node, "name") ?? posix.basename(from);
    return [{ from, alias, all: alias === ".", isPackage: true }];
  },
  createFinder(project) {
    const modules = new Map<string, { name: string; folder: string } | undefined>();
    function moduleOf(folder: string) {
      // Folders without a module are stored as undefined, so `has` is asked instead of `get`;
      // otherwise they would be searched again each time. The climb ends at `.`, the project's
      // root.
      if (!modules.has(folder)) {
        const file = join(project.root, folder, "go.mod");
        const text = lstatSync(file, { throwIfNoEntry: false })?.isFile() ? readFileSync(file, "utf8") : "";
        const name = /^module\s+"?([^\s"]+)/m.exec(text)?.[1];
        modules.set(
          folder,
          name ? { name, folder } : folder === "." ? undefined : moduleOf(posix.dirname(folder)),
        );
      }
      return modules.get(folder);
    }
    return ({ from }, path) => {
      const module = moduleOf(posix.dirname(path));
      // The added slashes keep the module `x/app` from matching the import `x/apple`.
      if (!module || !`${from}/`.startsWith(`${module.name}/`)) return [];
      // If `srv/go.mod` names the module `x/app`, the import `x/app/db` becomes `srv/db`, the same
      // form that `packageOf` returns.
      return project.inPackage("go", posix.join(module.folder, from.slice(module.name.length)));
    };
  },
};

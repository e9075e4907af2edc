/*
 * Describes how Ruby files are read. A required file is taken to import all its names and pass
 * them on.
 */
import { posix } from "node:path";
import { field, firstOf, type Language, unquoted } from "./language";

export const ruby: Language = {
  family: "ruby",
  extensions: ["rb"],
  grammar: "ruby",
  query: `
    ((call method: (identifier) @_f arguments: (argument_list . (string))) @import (#match? @_f "^require(_relative)?$"))
    (method name: (_) @name) @define.function
    (singleton_method name: (_) @name) @define.method
    (class name: (constant) @name) @define.class
    (module name: (constant) @name) @define.class
    (call !receiver method: (identifier) @use.calls)
    (call receiver: [(constant) (self)] @receiver method: (identifier) @use.calls)
    ((call receiver: (constant) @use.uses-class method: (identifier) @_new) (#eq? @_new "new"))
    (superclass (constant) @use.uses-class)
  `,
  readImport(node) {
    // The extension is optional in Ruby, so it is removed here and added back by the finder.
    const name = unquoted(node.childForFieldName("arguments")?.firstNamedChild?.text).replace(/\.rb$/, "");
    // The added `./` marks paths from `require_relative`, which the finder resolves from the
    // file's folder. Other names are searched for under a `lib` folder: `x/y` becomes
    // `lib/x/y.rb`.
    const from = field(node, "method") === "require" ? name : `./${name}`;
    return [{ from, all: true, isReexport: true }];
  },
  createFinder:
    (project) =>
    ({ from }, path) =>
      from.startsWith(".")
        ? firstOf(project, [posix.join(path, "..", `${from}.rb`)])
        : project.endingWith(`lib/${from}.rb`, path),
};

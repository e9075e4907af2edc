/*
 * Checks the whole way from source text on disk to the edges of the graph. The helper writes a
 * small project to a temporary folder, runs finding, reading and linking on it in that order, and
 * turns the edges into sorted sentences such as "a.go calls near.go". The tests compare exact edge
 * lists for several languages, compare an update after a change with a graph made from nothing,
 * and try sources with extremely deep nesting.
 */
import { mkdir, mkdtemp, realpath, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { findSources } from "../sources/findSources";
import { readSources } from "../sources/readSources";
import { linkSources } from "./linkSources";
import { EDGE_KINDS, EDGE_SIZE, type FileGraph } from "./mapData";

/** Links the given states of a project one after another, and returns the edges of the last state. */
async function edgesOf(...states: Record<string, string>[]): Promise<string[]> {
  // The temporary folder of the system can be a symbolic link, as on macOS. Resolving it first
  // means that every later path starts from the real location.
  const store = await realpath(await mkdtemp(join(tmpdir(), "map-")));
  onTestFinished(() => rm(store, { recursive: true, maxRetries: 10 }));
  // The project is a subfolder of the store, so files kept directly in the store lie outside the
  // project's root, and removing the store removes both.
  const root = join(store, "project");
  let graph: FileGraph = { files: [], edges: new Int32Array() };
  // All states share one root and one store. A later state overwrites or adds files but removes
  // none, so a file that it doesn't name keeps its earlier text.
  for (const state of states) {
    for (const [path, text] of Object.entries(state)) {
      await mkdir(dirname(join(root, path)), { recursive: true });
      await writeFile(join(root, path), text);
    }
    // The order matters: linking takes imports and definitions from the stored facts, so the
    // unread files must be read before it.
    const { files, unread } = await findSources(root, store, 0);
    await readSources(root, store, unread);
    graph = await linkSources(root, store, files);
  }
  const { files, edges } = graph;
  // Eight numbers make two edges, and the slice for the second starts at 4. The weight is left
  // out, so a changed number of calls goes unnoticed here. Sorting makes the result independent of
  // the order in which files and links were found.
  return Array.from({ length: edges.length / EDGE_SIZE }, (_, at) => {
    const [source, target, kind] = edges.slice(at * EDGE_SIZE);
    return `${files[source]} ${EDGE_KINDS[kind]} ${files[target]}`;
  }).sort();
}

// Each project also has a file "other", which defines the same names but isn't imported.
it.each<[string, Record<string, string>, string[]]>([
  [
    "TypeScript",
    {
      "tsconfig.json": '{"compilerOptions": {"paths": {"@/*": ["./lib/*"]}}}',
      ".gitignore": "built/",
      "built/a.js": 'import "../other";',
      "a.tsx":
        'import { go as run } from "./lib"; import Box from "@/box.js"; import "react"; run(); new Box(); stray(); if (',
      "lib/index.ts": 'export * from "./go"; export * from "./index";',
      "lib/go.ts": "export const go = () => 1;",
      "lib/box.ts": "export default class Box {}",
      "old.cjs": 'const { go } = require("./lib/go"); go();',
      "other.ts": "export function stray() {} export function go() {}",
    },
    [
      "a.tsx calls lib/go.ts",
      "a.tsx imports lib/box.ts",
      "a.tsx imports lib/go.ts",
      "a.tsx uses-class lib/box.ts",
      "lib/index.ts imports lib/go.ts",
      "old.cjs calls lib/go.ts",
      "old.cjs imports lib/go.ts",
    ],
  ],
  [
    "Python",
    {
      "app/__init__.py": "",
      "app/a.py": "import os\nimport app.go as g\nfrom .box import Box\ng.go()\nBox()\nstray()",
      "app/go.py": "def go(): pass",
      "app/box.py": "class Box: pass",
      "app/os.py": "",
      "other.py": "def stray(): pass",
    },
    [
      "app/a.py calls app/go.py",
      "app/a.py imports app/box.py",
      "app/a.py imports app/go.py",
      "app/a.py uses-class app/box.py",
    ],
  ],
  [
    "Go",
    {
      "go.mod": "module x.dev/m",
      "a.go":
        'package main\nimport ("fmt"; "x.dev/m/lib")\nfunc main() { lib.Go(); near(); fmt.Stray(); Stray(); _ = lib.Box{} }',
      "near.go": "package main\nfunc near() {}",
      "lib/go.go": "package lib\nfunc Go() {}\ntype Box struct{}",
      "lib/other.go": "package lib\nfunc Stray() {}",
    },
    ["a.go calls lib/go.go", "a.go calls near.go", "a.go imports lib/go.go", "a.go uses-class lib/go.go"],
  ],
  [
    "Rust",
    {
      "src/main.rs": "mod net; fn main() { net::go(); stray(); }",
      "src/net/mod.rs": "use crate::shape::{Box as B}; use std::io; pub fn go() { B { a: 1 }; }",
      "src/shape.rs": "pub struct Box { a: i32 }",
      "src/other.rs": "pub fn stray() {}",
    },
    [
      "src/main.rs calls src/net/mod.rs",
      "src/main.rs imports src/net/mod.rs",
      "src/net/mod.rs imports src/shape.rs",
      "src/net/mod.rs uses-class src/shape.rs",
    ],
  ],
  [
    "Java",
    {
      "A.java": "package a; import b.Tool; class A extends Near { void f() { Tool.go(); new Stray(); } }",
      "Near.java": "package a; class Near {}",
      "Tool.java": "package b; class Tool { static void go() {} }",
      "Other.java": "package b; class Stray {}",
    },
    [
      "A.java calls Tool.java",
      "A.java imports Near.java",
      "A.java imports Tool.java",
      "A.java uses-class Near.java",
    ],
  ],
  [
    "C#",
    {
      "A.cs": "using B; namespace A; class A : Tool { void F() { Tool.Go(); new Stray(); } }",
      "Tool.cs": "namespace B { class Tool { static void Go() {} } }",
      "Other.cs": "namespace C { class Stray {} }",
    },
    ["A.cs calls Tool.cs", "A.cs imports Tool.cs", "A.cs uses-class Tool.cs"],
  ],
  [
    "C",
    {
      "src/a.c": '#include <other.h>\n#include "go.h"\nint main() { go(); stray(); }',
      "include/go.h": "void go(void);",
      "other.h": "void stray(void);",
    },
    ["src/a.c calls include/go.h", "src/a.c imports include/go.h"],
  ],
  [
    "Ruby",
    {
      "a.rb": 'require "box"\nrequire_relative "go"\nBox.new\ngo(1)\nstray(1)',
      "go.rb": "def go(a) end",
      "lib/box.rb": "class Box; end",
      "other.rb": "def stray(a) end",
    },
    ["a.rb calls go.rb", "a.rb imports go.rb", "a.rb imports lib/box.rb", "a.rb uses-class lib/box.rb"],
  ],
  [
    "PHP",
    {
      "a.php": "<?php namespace A; use B\\{Tool as T}; T::go(); new T(); new Stray();",
      "tool.php": "<?php namespace B; class Tool { static function go() {} }",
      "other.php": "<?php namespace B; class Stray {}",
    },
    ["a.php calls tool.php", "a.php imports tool.php", "a.php uses-class tool.php"],
  ],
])("finds the edges of %s, and guesses none", async (_language, project, edges) => {
  // The lists must match exactly, so a guessed edge to an "other" file fails the test just as a
  // missing edge does. In the TypeScript project, `run` stands for `go` from lib/index.ts, which
  // re-exports it from lib/go.ts. The edges therefore lead to lib/go.ts and not to the index. That
  // index also re-exports itself, which tests that the search ends in a circle.
  expect(await edgesOf(project)).toEqual(edges);
});

it("follows a change through re-exports and packages to files that are as they were", async () => {
  const before = {
    "a.ts": 'import { go } from "./outer"; go();',
    "outer.ts": 'export * from "./inner";',
    "inner.ts": 'export * from "./go";',
    "go.ts": "",
    "A.java": "package p; class A { Object b = new B(); }",
    "B.java": "package p; class B {}",
    "same.py": "import other",
    "other.py": "",
  };
  // Paths and package names stay the same, so the layout does too, and the second linking may
  // reuse edges of the first. Adding `go` must reach a.ts through inner.ts and outer.ts. Renaming
  // `B` must reach A.java, which has no import and only shares the package.
  const change = { "go.ts": "export function go() {}", "B.java": "package p; class Renamed {}" };
  const edges = await edgesOf(before, change);
  // Comparing the two results alone would also pass if both lacked this edge.
  expect(edges).toContain("a.ts calls go.ts");
  // This call gets a new store, so no edges of an earlier graph are reused and the result can
  // serve as the reference.
  expect(edges).toEqual(await edgesOf({ ...before, ...change }));
});

it("isn't held up by files that are nested without end", async () => {
  // The nesting differs in kind: 60,000 calls that are closed again, a sum with 200,000 plus
  // signs, and 100,000 calls that are never closed. Code that calls itself once per level could
  // run out of stack on these.
  const project = {
    "deep.ts": `import "./ok"; x = ${"f(\n".repeat(60_000)}${")\n".repeat(60_000)}`,
    "sum.cpp": `int a = ${"1+\n".repeat(200_000)}1;`,
    "open.ts": `x = ${"f(\n".repeat(100_000)}`,
    "a.ts": 'import "./ok";',
    "ok.ts": "",
  };
  // Only the edge of an ordinary file is checked. What is found in the deeply nested files
  // themselves is left open.
  expect(await edgesOf(project)).toContain("a.ts imports ok.ts");
});

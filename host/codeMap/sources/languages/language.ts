import type { Node } from "@vscode/tree-sitter-wasm";
import type { Import } from "../facts";

/** What the code map must know about a programming language to read its source files. */
export interface Language {
  /** languages of the same family can use each other's packages */
  family: string;
  extensions: string[];
  grammar: string;
  /**
   * A tree-sitter query that captures `@import`, `@package`, `@define.<kind>` with its `@name`, and `@use.<kind>`,
   * which may have a `@receiver`.
   */
  query: string;
  /** whether methods of the same class are called without a receiver such as `this` */
  callsMethodsBare?: boolean;
  /** returns the package of a file; only for languages in which the file's folder determines it */
  packageOf?(path: string): string;
  readImport(node: Node): Import[];
  /** Returns a function that finds the files to which an import in the file `path` leads. */
  createFinder(project: SourceFiles): (imported: Import, path: string) => string[];
}

export interface SourceFiles {
  root: string;
  has(path: string): boolean;
  /** finds the file whose path ends with `end`; if there are several, only the one nearest to `near` */
  endingWith(end: string, near: string): string[];
  inPackage(family: string, name: string): string[];
}

export const field = (node: Node, name: string): string | undefined => node.childForFieldName(name)?.text;

export const childrenOf = (node: Node | null | undefined): Node[] =>
  node?.namedChildren.filter((child) => child !== null) ?? [];

export const unquoted = (text = ""): string => text.slice(1, -1);

export const firstOf = (project: SourceFiles, paths: string[]): string[] =>
  paths.filter(project.has).slice(0, 1);

/** Reads an import such as "a.b.C": it imports the name "C" from the package "a.b". */
export function importOfName(whole: string, separator: string, local?: string): Import {
  const parts = whole.split(separator);
  const name = parts.pop() ?? "";
  return { from: parts.join(separator), names: [[local ?? name, name]], isPackage: true };
}

/** What the code map knows about one source file of the project. */
export interface FileFacts extends Reading {
  size: number;
  modifiedAt: number;
  readAt: number;
}

/** What was found by reading the file's text. */
export interface Reading {
  /**
   * the package that the file belongs to; files in the same package can use each other's definitions without an import
   */
  package?: string;
  definitions: Definition[];
  imports: Import[];
  uses: Use[];
}

export interface Definition {
  name: string;
  kind: "function" | "method" | "class" | "value";
  line: number;
  endLine: number;
}

export interface Import {
  /** the module or package, as the source file writes it */
  from: string;
  names?: [local: string, original: string][];
  /** the name that the file gives to the whole module */
  alias?: string;
  /** whether the file imports all names of the module, as `import *` does */
  all?: boolean;
  /** whether other files can import these names from this file */
  isReexport?: boolean;
  /**
   * whether `from` is a package of several files; the import then leads only to those files whose definitions are used
   * here
   */
  isPackage?: boolean;
  /** the project's files that `from` leads to; undefined until they have been looked up */
  targets?: string[];
}

export interface Use {
  name: string;
  /** the text before the name, as in `receiver.name()` */
  receiver?: string;
  kind: "calls" | "uses-class" | "mentions";
  line: number;
}

/** The facts about each file, by the file's path in the project, with "/" between folders. */
export type Facts = Map<string, FileFacts>;

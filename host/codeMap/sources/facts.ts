export interface FileFacts extends Reading {
  size: number;
  modifiedAt: number;
  readAt: number;
}

export interface Reading {
  /** the file's package; files of one package can use each other's definitions without an import */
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
  /** whether it imports every name of the module */
  all?: boolean;
  /** whether other files can import these names from this file */
  isReexport?: boolean;
  /** whether `from` is a package; then only its files that define a used name count as imported */
  isPackage?: boolean;
  /** the project's files that the import leads to; missing until they were searched */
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

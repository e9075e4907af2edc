/** What one source file says, as far as the map needs it. */
export interface FileFacts extends Reading {
  size: number;
  modifiedAt: number;
  readAt: number;
}

export interface Reading {
  /** the file's package, whose files see each other's definitions without an import */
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
  /** the name under which the module as a whole is known */
  alias?: string;
  /** brings every name of the module */
  all?: boolean;
  /** other files can import these names from this one */
  isReexport?: boolean;
  /** `from` is a package; the import leads only to those of its files that define what is used */
  isPackage?: boolean;
  /** the project's files that it leads to, once they were looked for */
  targets?: string[];
}

export interface Use {
  name: string;
  /** what stands before the name, as in `receiver.name()` */
  receiver?: string;
  kind: "calls" | "uses-class" | "mentions";
  line: number;
}

/** The facts of each file, by its path from the project's folder, with "/". */
export type Facts = Map<string, FileFacts>;

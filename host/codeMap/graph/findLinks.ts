import type { Definition, Facts, FileFacts, Import, Use } from "../sources/facts";
import { languageOf } from "../sources/languages/allLanguages";
import type { SourceFiles } from "../sources/languages/language";
import type { EDGE_KINDS } from "./mapData";

interface Place {
  path: string;
  definition: Definition;
}

export interface Link {
  source: string;
  target: string;
  kind: (typeof EDGE_KINDS)[number];
  /** the line of the call or use; missing for an import */
  line?: number;
  definition?: Definition;
}

const SELF = new Set(["this", "self", "Self", "cls", "$this", "static"]);

/**
 * Returns a function that finds which definitions a file uses and which files it imports. For a name that the file
 * uses, only the file itself, its package and its imports are searched, since unrelated parts of a project often use
 * equal names.
 */
export function linkFinder(facts: Facts, project: SourceFiles): (source: string, file: FileFacts) => Link[] {
  const offers = new Map<string, Map<string, Place | undefined>>();

  function own(path: string, name: string, withMethods: boolean): Place | undefined {
    const definition = facts
      .get(path)
      ?.definitions.find((one) => one.name === name && (withMethods || one.kind !== "method"));
    return definition && { path, definition };
  }

  /** Finds the definition that other files get when they import this name from the file `path`. */
  function offered(path: string, name: string): Place | undefined {
    const known = offers.get(path) ?? new Map();
    offers.set(path, known);
    if (known.has(name)) return known.get(name);
    // Files can re-export names from each other in a circle. This entry ends the search there.
    known.set(name, undefined);
    const place = own(path, name, false) ?? imported(facts.get(path), name, true);
    known.set(name, place);
    return place;
  }

  function among(paths: string[] | undefined, name: string): Place | undefined {
    for (const path of paths ?? []) {
      const place = offered(path, name);
      if (place) return place;
    }
    return undefined;
  }

  function imported(file: FileFacts | undefined, name: string, onlyReexports: boolean): Place | undefined {
    const imports = file?.imports.filter(({ isReexport }) => isReexport || !onlyReexports) ?? [];
    for (const { names, targets } of imports) {
      const original = names?.find(([local]) => local === name)?.[1];
      if (original) return among(targets, original);
    }
    for (const { all, targets } of imports) {
      const place = all && among(targets, name);
      if (place) return place;
    }
    return undefined;
  }

  function linksOf(source: string, file: FileFacts): Link[] {
    const language = languageOf(source);
    if (!language) return [];
    const neighbours = project.inPackage(language.family, file.package ?? "");
    const isImported = (name: string) =>
      file.imports.some(({ names }) => names?.some(([local]) => local === name));
    const seen = new Map<string, Place | undefined>();
    const visible = (name: string) => {
      if (!seen.has(name))
        seen.set(
          name,
          own(source, name, language.callsMethodsBare ?? false) ??
            (isImported(name) ? undefined : among(neighbours, name)) ??
            imported(file, name, false),
        );
      return seen.get(name);
    };
    const placeOf = ({ name, receiver }: Use): Place | undefined => {
      if (!receiver) return visible(name);
      if (SELF.has(receiver)) return own(source, name, true);
      const module = file.imports.find(({ alias, targets }) => alias === receiver && targets?.length);
      if (module) return among(module.targets, name);
      const owner = visible(receiver);
      return owner?.definition.kind === "class" ? own(owner.path, name, true) : undefined;
    };

    const links: Link[] = [];
    const importedFiles = new Set<string>();
    for (const { names = [], targets = [], isPackage } of file.imports)
      for (const name of names.length ? names.map(([, original]) => original) : [undefined]) {
        const target = (name && among(targets, name)?.path) || (isPackage ? undefined : targets[0]);
        if (target) importedFiles.add(target);
      }
    const takesPackages = Boolean(file.package) || file.imports.some(({ isPackage }) => isPackage);
    for (const use of file.uses) {
      const place = placeOf(use);
      if (!place) continue;
      const { path: target, definition } = place;
      // An import can name a whole package. Then each file of the package counts as imported if this file uses its
      // definitions. Files of the same package use each other without an import. A call between them is a link already,
      // so an import is only added for a definition that is mentioned without a call.
      if (takesPackages && (use.kind === "mentions" || !neighbours.includes(target)))
        importedFiles.add(target);
      if (use.kind === "mentions") continue;
      const kind = definition.kind === "class" ? "uses-class" : use.kind;
      links.push({ source, target, kind, line: use.line, definition });
    }
    for (const target of importedFiles) links.push({ source, target, kind: "imports" });
    return links;
  }

  return linksOf;
}

/**
 * Returns the files whose links may differ after the `changed` files were edited. Call it only if no file was added or
 * removed.
 */
export function reachedBy(changed: string[], facts: Facts, project: SourceFiles): Set<string> {
  const offering = new Set(changed);
  const leadsThere = ({ targets }: Import) => targets?.some((target) => offering.has(target));
  const reexporters = [...facts].filter(([, { imports }]) => imports.some(({ isReexport }) => isReexport));
  for (let size = 0; size < offering.size; ) {
    size = offering.size;
    for (const [path, { imports }] of reexporters)
      if (imports.some((one) => one.isReexport && leadsThere(one))) offering.add(path);
  }
  const reached = new Set(offering);
  for (const path of offering)
    for (const neighbour of project.inPackage(languageOf(path)?.family ?? "", facts.get(path)?.package ?? ""))
      reached.add(neighbour);
  for (const [path, { imports }] of facts) if (imports.some(leadsThere)) reached.add(path);
  return reached;
}

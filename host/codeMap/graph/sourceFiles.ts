/*
 * Indexes the known files by package and by base name, so that imports can be resolved without
 * going through all files.
 */
import { posix } from "node:path";
import type { Facts } from "../sources/facts";
import { languageOf } from "../sources/languages/allLanguages";
import type { SourceFiles } from "../sources/languages/language";
import { addTo } from "./mapData";

export function sourceFilesOf(root: string, facts: Facts): SourceFiles {
  const packages = new Map<string, string[]>();
  const byName = new Map<string, string[]>();
  for (const [path, file] of facts) {
    addTo(byName, posix.basename(path), path);
    if (file.package) addTo(packages, `${languageOf(path)?.family} ${file.package}`, path);
  }
  // From src/a.c, src/go.h is "../go.h" and counts 2, while include/go.h counts 4.
  const distance = (from: string, to: string) => posix.relative(`/${from}`, `/${to}`).split("/").length;
  return {
    root,
    has: (path) => facts.has(path),
    inPackage: (family, name) => packages.get(`${family} ${name}`) ?? [],
    // The added slashes make folder names match whole: "lib/box.rb" doesn't match "mylib/box.rb".
    endingWith: (end, near) =>
      (byName.get(posix.basename(end)) ?? [])
        .filter((path) => `/${path}`.endsWith(`/${end}`))
        .sort((a, b) => distance(near, a) - distance(near, b))
        .slice(0, 1),
  };
}

/*
 * Finds short labels that tell apart projects whose names are equal but for case and outer spaces.
 * A name used once gets no entry.
 */
import type { StudioProject } from "../../../../contract";

const areDistinct = (labels: string[]) =>
  new Set(labels.map((label) => label.toLowerCase())).size === labels.length;

/** For projects with the same name: the shortest part of the path that distinguishes them. */
export function projectNameQualifiers(projects: Pick<StudioProject, "name" | "path">[]): Map<string, string> {
  const qualifiers = new Map<string, string>();
  const keyOf = (name: string) => name.trim().toLowerCase();
  for (const key of new Set(projects.map(({ name }) => keyOf(name)))) {
    const paths = projects.filter(({ name }) => keyOf(name) === key).map(({ path }) => path);
    if (paths.length < 2) continue;
    const segments = paths.map((path) => path.split(/[\\/]/).filter(Boolean));
    // Depth 0 gives the parent folder, depth 1 the two folders above the project, and so on. For
    // /x/dev/app and /y/dev/app, depth 0 gives "dev" twice, so the labels become "x/dev" and
    // "y/dev".
    const parents = Array.from(
      { length: Math.max(...segments.map(({ length }) => length)) },
      (_none, depth) => segments.map((parts) => parts.slice(-depth - 2, -1).join("/")),
    );
    // The project's own folder comes last, for cases such as /work/app1 and /work/app2, whose
    // parents are the same at every depth.
    const labels = [...parents, segments.map((parts) => parts.at(-1) ?? "")].find(areDistinct) ?? [];
    for (const [index, label] of labels.entries()) if (label) qualifiers.set(paths[index], label);
  }
  return qualifiers;
}

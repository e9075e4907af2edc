/*
 * Detects a project's languages and frameworks from well-known files in its folder, by file name
 * and text search instead of parsing.
 */
import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";

const LANGUAGES = {
  "package.json": "Node",
  "tsconfig.json": "TypeScript",
  "pyproject.toml": "Python",
  "requirements.txt": "Python",
  "Cargo.toml": "Rust",
  "go.mod": "Go",
  Gemfile: "Ruby",
  "pom.xml": "Java",
  "build.gradle": "Java",
  "composer.json": "PHP",
};
const FRAMEWORKS =
  /(?<=^|["'\s@])(react|vue|next|nuxt|svelte|express|fastify|nestjs|django|flask|fastapi|rails|axum)(?=["'\s/=<>~[]|$)/gim;
const MOST_BYTES = 200_000;

/** Reads a folder's manifests (files such as "package.json"). Returns the language and the frameworks of each. */
export async function readManifests(folder: string): Promise<Record<string, string[]>> {
  const found: Record<string, string[]> = {};
  for (const [name, language] of Object.entries(LANGUAGES)) {
    const path = join(folder, name);
    // A symbolic link isn't followed, so it doesn't count as a file.
    const entry = await lstat(path).catch(() => undefined);
    if (!entry?.isFile()) continue;
    // A file that is too big or unreadable still counts for its language, but without frameworks.
    const text = entry.size > MOST_BYTES ? "" : await readFile(path, "utf8").catch(() => "");
    found[name] = [language, ...new Set(text.toLowerCase().match(FRAMEWORKS))];
  }
  return found;
}

export const stackOf = (manifests: Record<string, string[]>): string[] => [
  ...new Set(Object.values(manifests).flat()),
];

import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { basename, dirname, join } from "node:path";
import { type RuleFile, readIfThere, readRuleFile } from "./ruleFile";

/** Folders that are ignored even if no rule names them, since they don't contain the user's own files. */
const ALWAYS_IGNORED = new Set([".vantre", "node_modules"]);
const NEVER_SHOWN = new Set([".git", ".DS_Store", "Thumbs.db"]);

export const isShown = (name: string): boolean => !NEVER_SHOWN.has(name);

/**
 * The rules that say which files git ignores in one folder. The folder's own rules (`files`) override those
 * of the folders `above` it.
 */
export interface IgnoreRules {
  files: RuleFile[];
  name: string;
  above: IgnoreRules | null;
}

export function isIgnored(rules: IgnoreRules, name: string, isDirectory: boolean): boolean {
  if (ALWAYS_IGNORED.has(name)) return true;
  let path = isDirectory ? `${name}/` : name;
  let depth = 1;
  for (let level: IgnoreRules | null = rules; level; level = level.above) {
    for (const file of level.files) {
      const verdict = file.judge(path, depth, name);
      if (verdict !== undefined) return verdict;
    }
    path = `${level.name}/${path}`;
    depth++;
  }
  return false;
}

export function rulesBelow(above: IgnoreRules | null, folder: string, hasRules: boolean): IgnoreRules {
  const file = hasRules ? readRuleFile(join(folder, ".gitignore")) : null;
  return { files: file ? [file] : [], name: basename(folder), above };
}

/** Returns the rules for a project's folder. If it's inside a git repository, the rules of the repository apply too. */
export function rulesOfProject(root: string): IgnoreRules {
  const repository = findRepository(root);
  const top = rulesBelow(null, repository ?? root, true);
  for (const path of [join(repository ?? root, ".git", "info", "exclude"), findPersonalRules()]) {
    const file = readRuleFile(path);
    if (file) top.files.push(file);
  }
  const between: string[] = [];
  for (let folder = root; repository && folder !== repository; folder = dirname(folder)) between.push(folder);
  return between.reduceRight((above, folder) => rulesBelow(above, folder, true), top);
}

/** Returns the path of the user's own ignore file. Git's settings can name one, for example `~/.gitignore_global`. */
function findPersonalRules(): string {
  const folder = join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "git");
  const settings = [join(homedir(), ".gitconfig"), join(folder, "config")].map(readIfThere).join("\n");
  const [, named] = /^[ \t]*excludesfile[ \t]*=[ \t]*"?([^"\n]+?)"?\s*$/im.exec(settings) ?? [];
  // Git's settings contain each backslash of a path twice.
  return named?.replaceAll("\\\\", "\\").replace(/^~/, () => homedir()) ?? join(folder, "ignore");
}

export function findRepository(folder: string): string | null {
  if (existsSync(join(folder, ".git"))) return folder;
  return dirname(folder) === folder ? null : findRepository(dirname(folder));
}

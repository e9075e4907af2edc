import { readFileSync } from "node:fs";
import { statsOf } from "../../disk/statsOf";
import { library } from "../../system/library";

export interface RuleFile {
  /**
   * Returns whether the rules ignore a file or folder, or undefined if no rule applies. `path` is relative to the
   * folder of the rule file. It consists of `depth` names, of which `name` is the last. A folder's path ends with a
   * slash.
   */
  judge(path: string, depth: number, name: string): boolean | undefined;
}

export function readRuleFile(path: string): RuleFile | null {
  try {
    return parseRules(readIfThere(path));
  } catch {
    return null;
  }
}

/** Pipes and devices are left out, since reading them might never end. */
export function readIfThere(path: string): string {
  try {
    return statsOf(path)?.isFile() ? readFileSync(path, "utf8") : "";
  } catch {
    return "";
  }
}

/**
 * Prepares the rules for quick checks. Most rules apply to a name in any folder. So their result for each name is
 * stored and used again.
 */
function parseRules(text: string): RuleFile | null {
  const rules = text.split(/\r?\n/).filter((line) => line.trim() && !line.startsWith("#"));
  if (rules.length === 0) return null;
  const ignore = library("ignore");
  // Like git, this takes "core" and "Core" for two names on Linux, and for one on Windows and macOS.
  const options = { ignorecase: process.platform !== "linux" };
  const all = ignore(options).add(rules);
  const ofNames = ignore(options).add(rules.filter((rule) => reachOf(rule) === 0));
  const reach = Math.max(...rules.map(reachOf));
  const verdicts = new Map<string, boolean | undefined>();

  return {
    judge: (path, depth, name) => {
      // A path with more than `reach` names can only be matched by rules that consist of a single name.
      if (depth <= reach) return verdictOf(all.test(path));
      const key = path.endsWith("/") ? `${name}/` : name;
      if (!verdicts.has(key)) verdicts.set(key, verdictOf(ofNames.test(key)));
      return verdicts.get(key);
    },
  };
}

const verdictOf = ({ ignored, unignored }: { ignored: boolean; unignored: boolean }) =>
  ignored ? true : unignored ? false : undefined;

/** How many levels deep a rule with a path can match; 0 for a rule that only has a name. */
function reachOf(rule: string): number {
  const path = rule.replace(/^!/, "").replace(/\/\s*$/, "");
  if (!path.includes("/")) return 0;
  return path.includes("**") ? Number.POSITIVE_INFINITY : path.split("/").filter(Boolean).length;
}

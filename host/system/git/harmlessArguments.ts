export interface Setting {
  name: string;
  value: string;
  /** whether it's a setting of the user or the system, not of the repository */
  isUsers: boolean;
}

export const LIST_SETTINGS = ["config", "--list", "--show-scope", "-z"];

export const parseSettings = (listed: string): Setting[] =>
  [...listed.matchAll(/([^\0]*)\0([^\0\n]*)\n?([^\0]*)\0/g)].map(([, scope, name, value]) => ({
    name,
    value,
    isUsers: scope === "global" || scope === "system",
  }));

/** Commands that never start another program, whatever the settings are. */
const STARTS_NOTHING = new Set(["config", "remote", "rev-parse", "symbolic-ref"]);

/**
 * A repository's settings can name programs that git starts. Strangers may have written these settings. So this adds
 * options to a git command that keep git from starting such programs.
 */
export async function harmlessArguments(
  [command, ...rest]: string[],
  readSettings: () => Promise<Setting[]>,
): Promise<string[]> {
  if (STARTS_NOTHING.has(command)) return [command, ...rest];
  const settings = [...ALWAYS_OFF, ...overrides(await readSettings())];
  return [...settings.flatMap((setting) => ["-c", setting]), command, ...(OPTIONS[command] ?? []), ...rest];
}

const ALWAYS_OFF = [
  "core.fsmonitor=",
  "core.hooksPath=/dev/null",
  // If the repository is a partial clone, git would fetch missing objects through a program that the settings name.
  "protocol.allow=never",
  "log.showSignature=false",
  "diff.submodule=short",
  "status.submoduleSummary=false",
];

/**
 * To find changes inside a submodule, git would follow the submodule's own settings, which could also name programs. So
 * git only checks which commit the submodule is at.
 */
const NOT_INTO_SUBMODULES = "--ignore-submodules=dirty";
const PLAIN_DIFF = ["--no-ext-diff", "--no-textconv"];
const OPTIONS: Record<string, string[] | undefined> = {
  status: [NOT_INTO_SUBMODULES],
  diff: [NOT_INTO_SUBMODULES, ...PLAIN_DIFF],
  "diff-files": [NOT_INTO_SUBMODULES],
  "diff-index": [NOT_INTO_SUBMODULES],
  log: PLAIN_DIFF,
  show: PLAIN_DIFF,
  blame: ["--no-textconv"],
};

/**
 * Finds settings that name a program, such as `filter.x.clean`. An empty value turns such a setting off.
 * `filter.x.required` must be turned off too: it makes git fail if the filter's program is missing.
 */
const PROGRAM_SETTING =
  /^(filter\..*\.(clean|smudge|process|required)|gpg\.(.*\.)?program|lfs\.(extension|customtransfer)\..*)$/s;

/**
 * Returns settings that turn off the programs which the repository's settings name. Programs from the user's own
 * settings stay on. Without them, all files in Git LFS would count as changed.
 */
function overrides(settings: Setting[]): string[] {
  return settings.flatMap(({ name, isUsers }) => {
    const isProtocol = /^protocol\..*\.allow$/s.test(name);
    if (!isProtocol && (isUsers || !PROGRAM_SETTING.test(name))) return [];
    // `-c` can't override a setting with one of these characters in its name.
    if (/[=\uFFFD]/.test(name))
      throw new Error(`The repository's setting ${name} names a program that can't be switched off.`);
    const users = settings.findLast((other) => other.isUsers && other.name === name);
    return `${name}=${isProtocol ? "never" : (users?.value ?? "")}`;
  });
}

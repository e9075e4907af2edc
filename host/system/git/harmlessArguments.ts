/** One of git's settings that hold in a folder. */
export interface Setting {
  name: string;
  value: string;
  /** the user's or the system's, not the repository's */
  isUsers: boolean;
}

export const LIST_SETTINGS = ["config", "--list", "--show-scope", "-z"];

export const parseSettings = (listed: string): Setting[] =>
  [...listed.matchAll(/([^\0]*)\0([^\0\n]*)\n?([^\0]*)\0/g)].map(([, scope, name, value]) => ({
    name,
    value,
    isUsers: scope === "global" || scope === "system",
  }));

/** Commands that only read git's own small files, whatever the settings say. */
const STARTS_NOTHING = new Set(["config", "remote", "rev-parse", "symbolic-ref"]);

/**
 * Adds options that keep git from starting programs which the repository's settings name. Such settings can come from
 * strangers, with a downloaded archive.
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
  // A partial clone fetches what it lacks, through a program of its choice.
  "protocol.allow=never",
  "log.showSignature=false",
  "diff.submodule=short",
  "status.submoduleSummary=false",
];

/** A submodule has settings of its own, so only its commit is looked at. */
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

/** Settings that name a program, or require one. An empty value switches each of them off. */
const PROGRAM_SETTING =
  /^(filter\..*\.(clean|smudge|process|required)|gpg\.(.*\.)?program|lfs\.(extension|customtransfer)\..*)$/s;

/**
 * The settings that switch off the repository's programs. The user's own filters stay, or every file of Git LFS would
 * count as changed.
 */
function overrides(settings: Setting[]): string[] {
  return settings.flatMap(({ name, isUsers }) => {
    const isProtocol = /^protocol\..*\.allow$/s.test(name);
    if (!isProtocol && (isUsers || !PROGRAM_SETTING.test(name))) return [];
    // With these characters in its name, a setting can't be overridden: `-c` would set one of another name.
    if (/[=\uFFFD]/.test(name))
      throw new Error(`The repository's setting ${name} names a program that can't be switched off.`);
    const users = settings.findLast((other) => other.isUsers && other.name === name);
    return `${name}=${isProtocol ? "never" : (users?.value ?? "")}`;
  });
}

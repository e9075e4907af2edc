import { runGit } from "./runGit";
import { shareRuns } from "./shareRuns";

/**
 * Looks at a repository without starting any program that it names. Every read that the user didn't ask
 * for goes this way, since a repository's settings come along with an archive. `args` begin with the command.
 */
export const readGit = async (folder: string, args: string[]): Promise<string> =>
  runGit(folder, await harmlessArguments(folder, args), { env: { GIT_OPTIONAL_LOCKS: "0" } });

/** The arguments of `readGit`, for a read that needs more of `runGit`. */
export async function harmlessArguments(folder: string, [command, ...rest]: string[]): Promise<string[]> {
  const settings = [...ALWAYS_OFF, ...overrides(await sharedSettings(folder))];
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

/** An empty value switches each of them off. */
const PROGRAM_SETTING =
  /^(filter\..*\.(clean|smudge|process|required)|gpg\.(.*\.)?program|lfs\.(extension|customtransfer)\..*)$/s;

export interface Setting {
  name: string;
  value: string;
  /** the user's or the system's, not the repository's */
  isUsers: boolean;
}

const sharedSettings = shareRuns(readSettings);

export async function readSettings(folder: string): Promise<Setting[]> {
  const listed = await runGit(folder, ["config", "--list", "--show-scope", "-z"]);
  return [...listed.matchAll(/([^\0]*)\0([^\0\n]*)\n?([^\0]*)\0/g)].map(([, scope, name, value]) => ({
    name,
    value,
    isUsers: scope === "global" || scope === "system",
  }));
}

/** The user's own filters stay, or every file of Git LFS would count as changed. */
function overrides(settings: Setting[]): string[] {
  return settings.flatMap(({ name, isUsers }) => {
    const isProtocol = /^protocol\..*\.allow$/s.test(name);
    if (!isProtocol && (isUsers || !PROGRAM_SETTING.test(name))) return [];
    // Such a name wouldn't reach Git as it stands in the file.
    if (/[=\uFFFD]/.test(name))
      throw new Error(`The repository's setting ${name} names a program that can't be switched off.`);
    const users = settings.findLast((other) => other.isUsers && other.name === name);
    return `${name}=${isProtocol ? "never" : (users?.value ?? "")}`;
  });
}

import { access, constants } from "node:fs/promises";
import { isAbsolute, join, resolve } from "node:path";
import { unescape as decodeAddress } from "node:querystring";
import { followLinks, isInside } from "../../disk/followLinks";
import { fromHome } from "../../disk/fromHome";
import { writtenPath } from "../../disk/writtenPath";
import type { Setting } from "../../system/git/harmlessArguments";
import { readSettings, runGit } from "../../system/git/runGit";
import { readBranch } from "./readHead";
import { readRemotes } from "./remotes";

const HOOKS = {
  commit: [
    ...["pre-commit", "prepare-commit-msg", "commit-msg", "post-commit"],
    ...["post-index-change", "reference-transaction", "pre-auto-gc"],
  ],
  push: ["pre-push", "reference-transaction"],
};

const SETTINGS = {
  commit:
    /^(filter\..*\.(clean|smudge|process)|gpg\..*(program|command)|core\.fsmonitor|hook\..*|lfs\.extension\..*|gc\.recentobjectshook|remote\..*\.promisor|extensions\.partialclone)$/s,
  push: /^(core\.(sshcommand|askpass|gitproxy|fsmonitor|alternaterefscommand)|credential\.(.*\.)?helper|remote\..*\.(receivepack|uploadpack|vcs)|protocol\.(.*\.)?allow|gpg\..*(program|command)|hook\..*|(push\.recursesubmodules|submodule\.recurse))$/s,
};

/**
 * Finds a remote that is a folder inside the repository. A push would run the hooks of that remote, and these may have
 * come with the repository.
 */
async function findRemoteInside(root: string, settings: Setting[]): Promise<string | undefined> {
  const [remotes, branch] = await Promise.all([readRemotes(root), readBranch(root)]);
  // These settings may hold an address instead of a remote's name. Git doesn't list such remotes.
  const choosers = ["remote.pushdefault", `branch.${branch}.remote`, `branch.${branch}.pushremote`];
  const unlisted = settings.find(
    ({ name, value }) => choosers.includes(name) && !remotes.includes(value) && !isOnNetwork(value),
  );
  if (unlisted) return `the hooks of the remote ${unlisted.value}`;
  for (const name of remotes) {
    const addresses = await runGit("unasked", root, ["remote", "get-url", "--push", "--all", "--", name]);
    for (const address of addresses.split("\n").filter(Boolean))
      if (!isOnNetwork(address) && (await mayLeadInside(address, root)))
        return `the hooks of the remote ${name}`;
  }
}

const isOnNetwork = (address: string): boolean => /^(?!file:)[^/]{2,}:/.test(address);

async function mayLeadInside(address: string, root: string): Promise<boolean> {
  const written = address.startsWith("file:")
    ? decodeAddress(address).replace(/^file:\/\/[^/]*/, "")
    : address;
  const path = fromHome(written);
  // It isn't known where `~name` and /proc lead, so they count as inside the repository.
  if (/^~|(^|\/)(proc|dev\/fd)\//.test(path)) return true;
  return (
    isInside(writtenPath(root, path), root) ||
    isInside(await followLinks(isAbsolute(path) ? path : `${root}/${path}`), root)
  );
}

/**
 * If git would start a program of the repository for this command, such as a hook, returns the program's description.
 * Programs from the user's own git settings don't count.
 */
export async function findStartedProgram(
  root: string,
  command: "commit" | "push",
): Promise<string | undefined> {
  const [hooksPath, settings] = await Promise.all([
    runGit("unasked", root, ["rev-parse", "--git-path", "hooks"]),
    readSettings(root),
  ]);
  const hooks = resolve(root, hooksPath.replace(/\n$/, ""));
  // Hooks that the user installed count too, since they often run the project's scripts.
  for (const hook of HOOKS[command]) {
    const isMissing = await access(join(hooks, hook), constants.X_OK).catch(() => true);
    if (!isMissing) return `the hook ${hook}`;
  }
  const setting = settings.find(
    ({ name, value, isUsers }) => !isUsers && !["", "false"].includes(value) && SETTINGS[command].test(name),
  );
  if (setting) return `the program of the setting ${setting.name}`;
  if (command === "push") return findRemoteInside(root, settings);
}

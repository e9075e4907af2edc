import { access, constants } from "node:fs/promises";
import { join, resolve } from "node:path";
import { followLinks, isInside } from "../../files/disk/followLinks";
import { readSettings } from "./readGit";
import { runGit } from "./runGit";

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
  push: /^(core\.(sshcommand|askpass|gitproxy|fsmonitor|alternaterefscommand)|credential\.(.*\.)?helper|remote\..*\.(receivepack|vcs)|protocol\.(.*\.)?allow|gpg\..*(program|command)|hook\..*|(push\.recursesubmodules|submodule\.recurse))$/s,
};

/** A remote on this disk runs its own hooks, and one inside the repository came along with it. */
async function findRemoteInside(root: string): Promise<string | undefined> {
  const listed = await runGit(root, ["remote", "-v"]);
  for (const [, name, address] of listed.matchAll(/^(.*?)\t(.*) \(push\)$/gm)) {
    const path = address.replace(/^file:\/\//, "");
    if (!/^[^/]{2,}:/.test(path) && isInside(await followLinks(resolve(root, path)), root))
      return `the hooks of the remote ${name}`;
  }
}

/**
 * Names a program of the repository's that git would start for this command. Hooks count whoever put them
 * there, since they run the project's scripts; of settings, the user's own don't.
 */
export async function findStartedProgram(
  root: string,
  command: "commit" | "push",
): Promise<string | undefined> {
  const [hooksPath, settings] = await Promise.all([
    runGit(root, ["rev-parse", "--git-path", "hooks"]),
    readSettings(root),
  ]);
  const hooks = resolve(root, hooksPath.replace(/\n$/, ""));
  for (const hook of HOOKS[command]) {
    const isMissing = await access(join(hooks, hook), constants.X_OK).catch(() => true);
    if (!isMissing) return `the hook ${hook}`;
  }
  const setting = settings.find(
    ({ name, value, isUsers }) => !isUsers && !["", "false"].includes(value) && SETTINGS[command].test(name),
  );
  if (setting) return `the program of the setting ${setting.name}`;
  if (command === "push") return findRemoteInside(root);
}

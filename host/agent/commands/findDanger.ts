import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { posix, resolve } from "node:path";
import { isInside } from "../../disk/followLinks";
import { writtenPath } from "../../disk/writtenPath";
import { skimCommand } from "./skimCommand";

/**
 * Returns why a command is dangerous, or undefined if it isn't. The user is asked again each time a dangerous command
 * is to run: there is no "always allow" for it.
 */
export function findDanger(command: string, projectDir: string): string | undefined {
  const { parts } = skimCommand(command);
  let folder = projectDir;
  for (const [index, { words }] of parts.entries()) {
    // Words before the program's name are skipped, such as `A=1 timeout 5` in `A=1 timeout 5 npm test`.
    const program = words.findIndex((word) => !/^(\w+=|\d+[smh]?$)/.test(word) && !LAUNCHERS.has(word));
    if (words.slice(0, program).includes("sudo") || words[program] === "sudo" || words[program] === "su")
      return "Runs with the rights of the system's administrator.";
    const [name = "", ...given] = words.slice(program);
    const rest = /(^|\/)git$/.test(name) ? withoutOwnOptions(given) : given;
    const options = rest.filter((word) => word.startsWith("-"));
    const targets = rest.filter((word) => !word.startsWith("-"));
    const reason = dangerOf(name.split("/").pop() as string, options, targets, folder, projectDir);
    if (reason) return reason;
    // If the folder doesn't exist, `cd` fails, and the next command runs in the old folder.
    if (name === "cd" && targets.length === 1 && existsSync(resolve(folder, targets[0])))
      folder = resolve(folder, targets[0]);
    const isScript = !rest.length || /^-($|s|-)/.test(rest[0]);
    if (index > 0 && SHELLS.has(name) && isScript && DOWNLOADERS.has(parts[index - 1].words[0]))
      return "Runs a script straight from the internet.";
  }
  return undefined;
}

/** Removes the options before git's subcommand: `-C folder push` becomes `push`. */
function withoutOwnOptions(given: string[]): string[] {
  let at = 0;
  while (given[at]?.startsWith("-"))
    at += /^(-[cC]|--(git-dir|work-tree|namespace|config-env))$/.test(given[at]) ? 2 : 1;
  return given.slice(at);
}

const LAUNCHERS = new Set(["env", "nohup", "time", "command", "exec", "sudo", "timeout"]);
const SHELLS = new Set(["sh", "bash", "zsh", "python", "python3", "node", "perl", "ruby"]);
const DOWNLOADERS = new Set(["curl", "wget"]);

/** Options and branches with which `git push` overwrites or deletes, as in `--force-with-lease`, `+main` or `:main`. */
const OVERWRITING = /^(-[a-zA-Z]*[df]|--(force|mirror|delete|prune)|[+:])/;

function dangerOf(
  name: string,
  options: string[],
  targets: string[],
  folder: string,
  projectDir: string,
): string | undefined {
  const has = (letter: string, long: string) =>
    options.some((option) => option === long || (/^-[a-zA-Z]+$/.test(option) && option.includes(letter)));
  switch (name) {
    case "rm":
      return (has("r", "--recursive") || has("R", "--recursive")) &&
        // `rm -r folder/*` deletes everything in the folder, so the folder itself is checked.
        targets.some((target) => reachesOut(target.replace(/(^|\/)\*$/, "$1."), folder, projectDir))
        ? "Deletes whole folders outside the project, or the project itself."
        : undefined;
    case "chmod":
    case "chown":
      return has("R", "--recursive") && targets.some((target) => reachesOut(target, folder, projectDir))
        ? "Changes the rights of whole folders outside the project."
        : undefined;
    case "git": {
      const [action, what] = targets;
      const isForced = has("f", "--force");
      // If there is a file called NAME, `git checkout NAME` throws away the changes in it, even without `--`.
      const isThere = (target: string) => existsSync(resolve(folder, target));
      if (action === "push" && [...options, ...targets].some((word) => OVERWRITING.test(word)))
        return "Overwrites history on the server.";
      if (
        (action === "reset" && options.includes("--hard")) ||
        (action === "checkout" &&
          (isForced ||
            options.includes("--") ||
            (!has("b", "--orphan") && targets.slice(1).some(isThere)))) ||
        (action === "switch" && (isForced || options.includes("--discard-changes"))) ||
        (action === "restore" && (!has("S", "--staged") || has("W", "--worktree"))) ||
        (action === "stash" && (what === "drop" || what === "clear"))
      )
        return "Throws away changes that aren't committed.";
      if (action === "clean" && isForced) return "Deletes files that aren't under version control.";
      return undefined;
    }
    case "find":
      return options.includes("-delete") ? "Deletes every file that it finds." : undefined;
    case "dd":
      return targets.some((target) => target.startsWith("of=/dev/"))
        ? "Writes over a whole disk."
        : undefined;
    case "shutdown":
    case "reboot":
    case "halt":
    case "poweroff":
      return "Turns the computer off.";
    default:
      return /^(mkfs|wipefs|fdisk|parted|sfdisk)/.test(name) ? "Changes or erases a disk." : undefined;
  }
}

/**
 * Whether a path leads to the project's own folder or to a place outside it. Temporary files don't count as outside.
 */
function reachesOut(target: string, folder: string, projectDir: string): boolean {
  const path = target.replace(/^(~|\$HOME|\$\{HOME\})(?=\/|$)/, homedir);
  if (/^\$/.test(target)) return true;
  const place = writtenPath(folder, path);
  if (isInside(projectDir, place)) return true;
  return !isInside(place, projectDir) && !/^\/(tmp|var\/tmp)\/./.test(posix.resolve(folder, path));
}

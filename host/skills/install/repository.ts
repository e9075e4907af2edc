import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { hostText, type SkillErrorCode } from "../../../contract";
import { GitFailure } from "../../system/git/GitFailure";
import { LONG_LIMIT_MS, runGit } from "../../system/git/runGit";
import { SkillError } from "../skillError";
import { parseSkillFile, SKILL_FILE } from "../skillFile";

/** At most this many SKILL.md files are read to find a skill by its name, since each of them must be downloaded. */
const MOST_HEADS_READ = 60;

/**
 * Git's settings for downloads. With them, a symbolic link becomes a small text file, and git never asks for a
 * password.
 */
const SETTINGS = ["core.symlinks=false", "credential.helper=", "core.askPass="].flatMap((setting) => [
  "-c",
  setting,
]);

const FAILURES: [RegExp, SkillErrorCode][] = [
  [/Remote branch .* not found/, "REF_NOT_FOUND"],
  [/could not read Username|Authentication failed|returned error: 40[13]/, "AUTH_REQUIRED"],
  [/not found|does not exist|does not appear to be a git repository/i, "REPO_NOT_FOUND"],
  [/unable to access|Could not resolve|early EOF/, "NETWORK_ERROR"],
];

async function git(folder: string, ...args: string[]): Promise<string> {
  try {
    return await runGit("asked", folder, [...SETTINGS, ...args], { limitMs: LONG_LIMIT_MS });
  } catch (error) {
    if (!(error instanceof GitFailure)) throw error;
    const { code, message } = error;
    if (code === "GIT_MISSING") throw new SkillError("UNKNOWN", hostText("skillNeedsGit"));
    if (code === "TIMEOUT") throw new SkillError("CLONE_TIMEOUT", "The download took too long.");
    const said = message.split("\n").at(-1) ?? "";
    throw new SkillError(FAILURES.find(([pattern]) => pattern.test(message))?.[1] ?? "UNKNOWN", said);
  }
}

/**
 * Returns the id of the newest commit in a remote repository. The user waits for this while searching for skills, so it
 * has a shorter time limit than a download.
 */
export const newestCommit = async (remote: string): Promise<string | undefined> =>
  /^\w+/.exec(await runGit("asked", tmpdir(), [...SETTINGS, "ls-remote", "--", remote, "HEAD"]))?.[0];

export type Repository = Awaited<ReturnType<typeof cloneRepository>>;

/** Clones the newest commit into an empty folder. Git downloads the contents of files only when they are read. */
export async function cloneRepository(remote: string, ref: string | undefined, folder: string) {
  const branch = ref ? ["--branch", ref] : [];
  await git(
    folder,
    "clone",
    "--depth",
    "1",
    "--filter=blob:none",
    "--no-checkout",
    ...branch,
    "--",
    remote,
    ".",
  );
  const skillFolders = (await git(folder, "ls-tree", "-r", "-z", "--name-only", "HEAD"))
    .split("\0")
    .filter((path) => basename(path) === SKILL_FILE)
    .map(dirname)
    .sort((a, b) => a.split("/").length - b.split("/").length);
  const skillText = (inner: string) =>
    git(folder, "cat-file", "blob", `HEAD:${inner === "." ? "" : `${inner}/`}${SKILL_FILE}`);
  const missing = (inner = ".") => {
    const within = skillFolders.filter((folder) => inner === "." || folder.startsWith(`${inner}/`));
    return new SkillError("MISSING_SKILL_MD", "No SKILL.md was found there.", within);
  };

  return {
    commit: (await git(folder, "rev-parse", "HEAD")).trim(),
    skillText,
    /** finds a skill's folder by the folder's own name, or else by the name in its SKILL.md */
    async folderOf(slug: string): Promise<string> {
      const named = skillFolders.find((inner) => basename(inner) === slug);
      if (named) return named;
      for (const inner of skillFolders.slice(0, MOST_HEADS_READ)) {
        const skill = await parseSkillFile(await skillText(inner)).catch(() => undefined);
        if (skill?.head.name === slug) return inner;
      }
      throw missing();
    },
    async checkOut(inner = "."): Promise<string> {
      if (!skillFolders.includes(inner)) throw missing(inner);
      await git(folder, "--literal-pathspecs", "checkout", "HEAD", "--", inner);
      return join(folder, inner);
    },
  };
}

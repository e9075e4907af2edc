import { runGit } from "./runGit";

/** The commit that the name stands for, or null. */
export const resolveName = async (root: string, name: "HEAD" | "@{upstream}" | "refs/stash") =>
  (await runGit("unasked", root, ["rev-parse", "-q", "--verify", name], { accepts: [1, 128] })).trim() ||
  null;

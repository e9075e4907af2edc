import { runGit } from "./runGit";

/** Returns the id of the commit to which the name refers, or null if there is none. */
export const resolveName = async (root: string, name: "HEAD" | "@{upstream}" | "refs/stash") =>
  (await runGit("unasked", root, ["rev-parse", "-q", "--verify", name], { accepts: [1, 128] })).trim() ||
  null;

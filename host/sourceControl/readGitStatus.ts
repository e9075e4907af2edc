import type { ProjectGitStatus } from "../../contract";
import { findRepository } from "../files/project/ignoreRules";
import { countChanges } from "./git/countChanges";
import { getRemoteOrigin } from "./git/getRemoteOrigin";
import { toolVersion } from "./toolVersion";

/** Finds out what an agent is told about a project's source control when it starts to work. */
export async function readGitStatus(project: string): Promise<ProjectGitStatus> {
  const [git, gh, glab] = await Promise.all([toolVersion("git"), toolVersion("gh"), toolVersion("glab")]);
  const status: ProjectGitStatus = {
    hasGitFolder: findRepository(project) !== null,
    gitCliInstalled: git !== null,
    gitCliVersion: git,
    ghCliInstalled: gh !== null,
    ghCliVersion: gh,
    glabCliInstalled: glab !== null,
    glabCliVersion: glab,
    remoteOrigin: null,
  };
  if (!status.hasGitFolder || !status.gitCliInstalled) return status;
  const [remoteOrigin, counts] = await Promise.all([
    getRemoteOrigin(project),
    // If git can't read the repository, the counts are left out. Zeros would tell the agent that nothing has changed.
    countChanges(project).catch(() => ({})),
  ]);
  return { ...status, remoteOrigin, ...counts };
}

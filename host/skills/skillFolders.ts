import { homedir } from "node:os";
import { join } from "node:path";
import type { Skill, SkillInstallScope } from "../../contract";
import { staysInside } from "../disk/followLinks";
import { SkillError } from "./skillError";

export interface SkillFolder extends Pick<Skill, "scope" | "source"> {
  path: string;
  /** the folder's project, if any; links that lead out of this project aren't followed */
  project?: string;
}

export interface OwnSkillFolders {
  skillsDir: string;
  shippedSkillsDir: string;
}

const OTHER_TOOLS = ["agents", "claude", "cursor"] as const;

/** Returns a project's skill folders. Of several skills with the same name, the one in the first folder counts. */
export const projectSkillFolders = (project: string): SkillFolder[] =>
  (["vantre", ...OTHER_TOOLS] as const).map((source) => ({
    source,
    scope: `project-${source}`,
    path: join(project, `.${source}`, "skills"),
    project,
  }));

export const userSkillFolders = ({ skillsDir, shippedSkillsDir }: OwnSkillFolders): SkillFolder[] => [
  { source: "vantre", scope: "user-vantre", path: skillsDir },
  ...OTHER_TOOLS.map(
    (source): SkillFolder => ({
      source,
      scope: `user-${source}`,
      path: join(homedir(), `.${source}`, "skills"),
    }),
  ),
  { source: "bundled", scope: "bundled", path: shippedSkillsDir },
];

export async function installFolder(
  scope: SkillInstallScope,
  project: string | null,
  { skillsDir }: OwnSkillFolders,
): Promise<string> {
  if (scope === "user-vantre") return skillsDir;
  if (!project) throw new SkillError("NO_PROJECT", "No project is open.");
  const [{ path }] = projectSkillFolders(project);
  if (!(await staysInside(path, project))) throw new Error(`${path} leads out of the project.`);
  return path;
}

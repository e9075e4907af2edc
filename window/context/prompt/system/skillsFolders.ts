/**
 * Gives the system prompt the paths of the two skills folders, or a notice in brackets where there
 * is none.
 */
const USER_SKILLS_DIR_UNAVAILABLE = "(unavailable)";
const NO_PROJECT = "(no project open — only user-scope skills available)";

export const userSkillsDir = (): string => window.hostAPI?.userSkillsDir || USER_SKILLS_DIR_UNAVAILABLE;

export const projectSkillsDir = (projectPath: string | null | undefined, separator: string): string =>
  projectPath ? [projectPath, ".vantre", "skills"].join(separator) : NO_PROJECT;

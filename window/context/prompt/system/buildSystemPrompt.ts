import { getPathSeparator, resolvePlatform } from "../../../core";
import { buildAvailableSkillsSection } from "../../../extensions";
import { fillTemplate } from "../fillTemplate";
import { describeSelectedTables } from "./dbTables";
import { MAIN_PROMPT_TEMPLATE } from "./mainPromptTemplate";
import { describeFileTree } from "./projectFiles";
import { projectSkillsDir, userSkillsDir } from "./skillsFolders";

export interface PromptProject {
  currentPath: string | null | undefined;
  appDescription?: string;
  /** whether the turn has tools, as a benchmark's turns do */
  hasTools?: boolean;
}

/** Builds the system message of a manual turn. */
export function buildSystemPrompt({ currentPath, appDescription = "", hasTools }: PromptProject): string {
  const platform = resolvePlatform();
  // The order matters, since a value may contain placeholders of later keys.
  return fillTemplate(MAIN_PROMPT_TEMPLATE, {
    PROJECT_DESCRIPTION: appDescription,
    FILE_TREE: describeFileTree(currentPath),
    DB_TABLES: describeSelectedTables(),
    OS: platform,
    terminal_type: platform === "win32" ? "windows" : "unix",
    FILE_CONTENTS: "",
    // Skills can only be loaded with a tool.
    AVAILABLE_SKILLS: hasTools ? buildAvailableSkillsSection() : "",
    USER_SKILLS_DIR: userSkillsDir(),
    PROJECT_SKILLS_DIR: projectSkillsDir(currentPath, getPathSeparator()),
  });
}

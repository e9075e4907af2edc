import type { ChatAccess } from "./access";
import type { BranchRechecks } from "./branchRechecks";
import type { HistoryLink } from "./historyLink";
import type { ProjectMap } from "./projectMap";

/** Objects that all groups of the store's actions share. */
export interface StoreParts {
  chats: ChatAccess;
  history: HistoryLink;
  projects: ProjectMap;
  rechecks: BranchRechecks;
  /** the chats whose state is being restored */
  restores: Map<string, { projectPath: string; end: Promise<void> }>;
}

import type { ChatAccess } from "./access";
import type { BranchRechecks } from "./branchRechecks";
import type { HistoryLink } from "./historyLink";
import type { ProjectMap } from "./projectMap";

/** What the store's groups of actions share. */
export interface StoreParts {
  chats: ChatAccess;
  history: HistoryLink;
  projects: ProjectMap;
  rechecks: BranchRechecks;
  /** the restores of chats' states that are under way */
  restores: Map<string, { projectPath: string; end: Promise<void> }>;
}

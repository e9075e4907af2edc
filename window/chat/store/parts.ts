import type { ChatAccess } from "./access";
import type { BranchRechecks } from "./branchRechecks";
import type { HistoryLink } from "./historyLink";
import type { ProjectMap } from "./projectMap";
import type { RestoreMarks } from "./restoreMarks";

/** What the store's groups of actions share. */
export interface StoreParts {
  chats: ChatAccess;
  history: HistoryLink;
  projects: ProjectMap;
  rechecks: BranchRechecks;
  restores: RestoreMarks;
}

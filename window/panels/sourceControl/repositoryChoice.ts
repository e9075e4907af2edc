import { type GitRepository, isRecord } from "../../../contract";
import { writeLocalStorage } from "../../core";

const KEY = "sourceControl.activeRepoByProject";

function readActiveRepoByProject(): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? "{}");
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}

export function rememberActiveRepo(projectPath: string, root: string): void {
  try {
    writeLocalStorage(KEY, JSON.stringify({ ...readActiveRepoByProject(), [projectPath]: root }));
  } catch {
    // If storage fails, the choice lasts until the window is closed.
  }
}

/** The repository that the user chose last, else the first one with changes, else the first. */
export function pickRepository(projectPath: string, found: GitRepository[]): string | null {
  const remembered = readActiveRepoByProject()[projectPath];
  const picked =
    found.find(({ root }) => root === remembered) ?? found.find(({ changeCount }) => changeCount) ?? found[0];
  return picked?.root ?? null;
}

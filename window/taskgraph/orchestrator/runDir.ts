import { type DagTask, TEST_RUNS } from "../../../contract";
import type { DagSession } from "../store/session";

const normalizeDagPath = (path: string): string =>
  path
    .replaceAll("\\", "/")
    .replace(/(?<!^)\/+/g, "/")
    .replace(/\/$/, "");

export function toProjectRelative(path: string): string {
  const at = path.lastIndexOf(`/${TEST_RUNS}`);
  return at < 0 ? path : path.slice(at + 1);
}

const slugOf = (text: string, length: number): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-/, "")
    .slice(0, length)
    .replace(/-$/, "");

/**
 * Names the folder for a plan's tests after the plan's chat, or after the first task if the chat has no title. A chat's next
 * plan gets another folder, since its tasks can have the same names.
 */
export function createRunDir(title: string, session: DagSession): (task: DagTask) => string {
  const root = `${normalizeDagPath(session.worktreePath ?? session.projectPath)}/${TEST_RUNS}`;
  // A resumed plan keeps its folder, even if the chat has a new title.
  let name = [...session.tasks.values()]
    .map(({ testDir = "" }) =>
      testDir.startsWith(root) ? testDir.slice(root.length).match(/^([^/]+)\/./)?.[1] : undefined,
    )
    .find(Boolean);
  return (task) => {
    name ??= `${slugOf(title, 32) || slugOf(task.title, 24) || slugOf(task.id, 24) || "dag"}-${crypto.randomUUID().slice(0, 6)}`;
    return root + name;
  };
}

/*
 * Ties the source control store to one project for as long as the component is mounted. `follow`
 * sets the project, reads everything once, and then reads again after file changes, on return to
 * the window and on a timer. Its cleanup ends these subscriptions and clears the project, also
 * when `projectPath` changes.
 */
import { useEffect } from "react";
import { normalizeProjectPath } from "../../chat";
import { debounceLatest } from "../../core";
import { refresh, refreshRepositories, refreshWorkingChanges, setProjectPath, syncHead } from "./loads";
import { getWorkingRoot } from "./store";

const FILES_CALM_MS = 500;
const FILES_LONGEST_MS = 2000;
const RETURN_PAUSE_MS = 5000;
const HEAD_CHECK_MS = 4000;

/**
 * The closing slash keeps out siblings: for the root `/work/app`, `/work/app/a.ts` matches and
 * `/work/app2/a.ts` doesn't.
 */
const isInWorkingRoot = (path: string) =>
  normalizeProjectPath(path).startsWith(`${normalizeProjectPath(getWorkingRoot() ?? "")}/`);

function follow(projectPath: string): () => void {
  setProjectPath(projectPath);
  void refresh();

  const readFiles = debounceLatest<void>(
    () => void Promise.all([refreshWorkingChanges(), syncHead()]),
    FILES_CALM_MS,
    FILES_LONGEST_MS,
  );
  const hearFile: Parameters<typeof window.hostAPI.onFileChange>[0] = (_event, { type, path }) => {
    // Git doesn't track empty directories, so a new directory alone changes nothing to show.
    if (type !== "addDir" && isInWorkingRoot(path)) readFiles();
  };
  // One return can fire both `focus` and `visibilitychange`. The first reads everything, and
  // another within five seconds checks just the head. Only full reads set this time, so frequent
  // returns can't postpone the next one forever.
  let returnedAt = 0;
  const hearReturn = () => {
    if (document.hidden) return;
    if (Date.now() - returnedAt < RETURN_PAUSE_MS) return void syncHead();
    returnedAt = Date.now();
    void Promise.all([refresh(), refreshRepositories()]);
  };

  // Skipped while the window is hidden; `hearReturn` catches up when it becomes visible.
  const headCheck = setInterval(() => document.hidden || void syncHead(), HEAD_CHECK_MS);
  window.hostAPI.onFileChange(hearFile);
  // The host reports very many file changes as one new tree.
  const stopTrees = window.hostAPI.on("refreshed-tree", () => readFiles());
  window.addEventListener("focus", hearReturn);
  document.addEventListener("visibilitychange", hearReturn);
  return () => {
    clearInterval(headCheck);
    readFiles.cancel();
    window.hostAPI.removeFileChangeListener(hearFile);
    stopTrees?.();
    window.removeEventListener("focus", hearReturn);
    document.removeEventListener("visibilitychange", hearReturn);
    setProjectPath(null);
  };
}

/** Keeps the store up to date with the project's repository. Renders nothing. */
export function SourceControlFollower({ projectPath }: { projectPath: string }) {
  useEffect(() => follow(projectPath), [projectPath]);
  return null;
}

/*
 * Spreads the window's project path to the stores and the host, and keeps the document title and
 * the place of the review list in step with it. Each concern has its own layout effect, so a
 * collapsed side panel doesn't announce the project again. Results of automatic commits and pushes
 * take the opposite way, from host events into the chat store.
 */
import { useLayoutEffect } from "react";
import { raise } from "../../bridge";
import { chatStore, promptInputStore } from "../../chat";
import { useDbSettingsStore } from "../../context";
import { useIsStudioMode } from "../../core";
import { fileStateStore, useReviewListPlace } from "../../edits";
import { pathBaseName, useFileBrowserStore } from "../../files";
import { useStudioProjectsStore } from "../../studio";
import { useHostEvent } from "../app/useHostEvent";
import { useIsTopCollapsed, useLayoutStore } from "./layoutStore";

/** Tells the stores with a project's data which project the window shows. */
export function useOpenProject(projectPath: string | null): void {
  useLayoutEffect(() => {
    if (!projectPath) return;
    chatStore.getState().setCurrentPath(projectPath);
    promptInputStore.getState().setCurrentPath(projectPath);
    fileStateStore.getState().setCurrentPath(projectPath);
    const opened = useFileBrowserStore.getState().fetchDirectoryTree(projectPath);
    // Takes the result of the tree request, so the request has to be started before this call.
    useDbSettingsStore.getState().setCurrentPath(projectPath, opened);
    raise("project:path-changed", { path: projectPath });
  }, [projectPath]);

  const isStudio = useIsStudioMode();
  // The hook stands first because `||` would skip it in studio mode if the operands were swapped,
  // and hooks must run in each render.
  const isCollapsed = useIsTopCollapsed() || isStudio;
  const isInSidePanel = useLayoutStore(({ activePanel }) => activePanel === "folder") && !isCollapsed;
  useLayoutEffect(() => useReviewListPlace.setState({ isInSidePanel }), [isInSidePanel]);

  const looseRoot = useStudioProjectsStore((store) => store.looseRoot);
  useLayoutEffect(() => {
    if (!projectPath || projectPath === looseRoot) return;
    // Read before the prefix is added, and put back by the cleanup. Without that, a change from
    // project a to b would give "b – a – App" instead of "b – App".
    const { title } = document;
    document.title = `${pathBaseName(projectPath) || projectPath} – ${title}`;
    return () => {
      document.title = title;
    };
  }, [projectPath, looseRoot]);

  useHostEvent("auto-commit:completed", ({ chatId, message = "", success, error, files, left }) =>
    chatStore.getState().appendAutoCommitEvent(chatId, message, success, error, files, left),
  );
  useHostEvent("auto-push:completed", ({ chatId, success, error }) =>
    chatStore.getState().appendAutoPushEvent(chatId, success, error),
  );
}

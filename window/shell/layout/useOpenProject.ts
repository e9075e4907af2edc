import { useLayoutEffect } from "react";
import { chatStore, promptInputStore } from "../../chat";
import { fileStateStore } from "../../edits";
import { useFileBrowserStore } from "../../files";
import { useHostEvent } from "../app/useHostEvent";

/** Has the stores that belong to a project follow the one that the window shows. */
export function useOpenProject(projectPath: string): void {
  useLayoutEffect(() => {
    chatStore.getState().setCurrentPath(projectPath);
    promptInputStore.getState().setCurrentPath(projectPath);
    fileStateStore.getState().setCurrentPath(projectPath);
    void useFileBrowserStore.getState().fetchDirectoryTree(projectPath);
    window.dispatchEvent(new CustomEvent("project:path-changed", { detail: { path: projectPath } }));
  }, [projectPath]);

  useHostEvent("auto-commit:completed", ({ projectDir, message = "", success, error, files }) =>
    chatStore.getState().appendAutoCommitEvent(projectDir, message, success, error, files),
  );
  useHostEvent("auto-push:completed", ({ projectDir, success, error }) =>
    chatStore.getState().appendAutoPushEvent(projectDir, success, error),
  );
}

import { useEffect } from "react";
import { raise } from "../../bridge";
import { useCurrentProjectPath, useGlobalStore, usePendingFileAssociationPath } from "../../core";
import { useHostEvent } from "./useHostEvent";

/** How long a newly opened project needs until it can show a file. */
const PANES_READY_MS = 500;

const showFile = (filePath: string) => raise("vantre-show-monaco-editor", { filePath });

/**
 * Opens files that the program was started with. Without a project, the last of them is opened once the
 * window has a project.
 */
export function useFileAssociation(): void {
  const projectPath = useCurrentProjectPath();
  const pendingPath = usePendingFileAssociationPath();

  useHostEvent("file-association-open", ({ filePath }) => {
    if (projectPath) showFile(filePath);
    else useGlobalStore.getState().setPendingFileAssociationPath(filePath);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the host is told again for each project
  useEffect(() => window.hostAPI?.notifyFileAssociationReady(), [projectPath]);
  useEffect(() => {
    if (!projectPath || !pendingPath) return;
    useGlobalStore.getState().setPendingFileAssociationPath(null);
    setTimeout(() => showFile(pendingPath), PANES_READY_MS);
  }, [projectPath, pendingPath]);
}

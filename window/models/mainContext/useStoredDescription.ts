/*
 * Sets the description twice when a project opens: at once from the project's own storage, then
 * again if readKeptDescription finds a text. Without a project the description is emptied and
 * nothing more is read.
 */
import { useEffect } from "react";
import {
  getProjectStorageItem,
  readKeptDescription,
  useCurrentProjectPath,
  useSetAppDescriptionProgress,
  useSetHasAppDescriptionGenerated,
  useSetProjectDescription,
} from "../../core";

/**
 * Loads the project's stored description. Users write it themselves, so no view has to wait until it's
 * generated.
 */
export function useStoredDescription(): void {
  const projectPath = useCurrentProjectPath();
  const setDescription = useSetProjectDescription();
  const setProgress = useSetAppDescriptionProgress();
  const setGenerated = useSetHasAppDescriptionGenerated();
  useEffect(() => {
    const stored = projectPath && getProjectStorageItem<string>(projectPath, "projectDescription");
    setDescription(stored || "");
    setProgress(1);
    setGenerated(true);
    if (!projectPath) return;
    let isOpen = true;
    void readKeptDescription(projectPath).then((kept) => {
      // The read can end after another project was opened; isOpen then keeps the old text out of
      // the new project. Undefined leaves the stored text in place.
      if (isOpen && kept !== undefined) setDescription(kept);
    });
    return () => {
      isOpen = false;
    };
  }, [projectPath, setDescription, setProgress, setGenerated]);
}

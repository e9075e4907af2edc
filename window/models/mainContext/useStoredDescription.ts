import { useEffect } from "react";
import {
  getProjectStorageItem,
  useCurrentProjectPath,
  useSetAppDescriptionProgress,
  useSetHasAppDescriptionGenerated,
  useSetProjectDescription,
} from "../../core";

/** Users describe their projects themselves: there is nothing to wait for, only the stored text to show. */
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
  }, [projectPath, setDescription, setProgress, setGenerated]);
}

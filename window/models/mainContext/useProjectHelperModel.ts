import { useEffect, useState } from "react";
import { toModelRef } from "../../catalogue";
import {
  adoptMergePreset,
  resolveStoredMergePreset,
  resolveStoredPreset,
  revertMergePresetToGlobal,
  useCurrentProjectPath,
  useGlobalStore,
} from "../../core";

/**
 * Switches to the open project's own helper model, if it has one, without storing it as the choice for other projects.
 * Returns whether the project's choice has been read.
 */
export function useProjectHelperModel(isHydrated: boolean): boolean {
  const [readFor, setReadFor] = useState<string | null>();
  const projectPath = useCurrentProjectPath();
  useEffect(() => {
    if (!isHydrated) return;
    let isOver = false;
    const readOwn = async () => {
      const stored = projectPath && (await window.hostAPI.projectGetMergeModel(projectPath));
      const { providers } = useGlobalStore.getState();
      return (
        resolveStoredPreset(stored, providers) && resolveStoredMergePreset(toModelRef(stored), providers)
      );
    };
    void readOwn()
      .catch(() => null)
      .then(async (own) => {
        if (isOver) return;
        if (own) adoptMergePreset(own);
        else await revertMergePresetToGlobal();
        if (!isOver) setReadFor(projectPath);
      });
    return () => {
      isOver = true;
      setReadFor(undefined);
    };
  }, [isHydrated, projectPath]);
  return readFor === projectPath;
}

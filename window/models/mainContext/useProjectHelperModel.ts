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
 * Has the helper model follow the open project, which may have its own. Looking at a project stores nothing:
 * its helper model is no choice for the others. Answers whether the user's choice has been read.
 */
export function useProjectHelperModel(isHydrated: boolean): boolean {
  const [isRead, setRead] = useState(false);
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
        setRead(true);
      });
    return () => {
      isOver = true;
    };
  }, [isHydrated, projectPath]);
  return isRead;
}

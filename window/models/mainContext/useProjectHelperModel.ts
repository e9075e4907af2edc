import { useEffect, useState } from "react";
import { adoptHelperModelOf, useCurrentProjectPath } from "../../core";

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
    void adoptHelperModelOf(projectPath, () => !isOver).then(() => {
      if (!isOver) setReadFor(projectPath);
    });
    return () => {
      isOver = true;
      setReadFor(undefined);
    };
  }, [isHydrated, projectPath]);
  return readFor === projectPath;
}

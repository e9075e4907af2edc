/*
 * Asks the host for the part of the map that matches the stored focus and view mode, and asks
 * again when either changes or the map has a new build time. The previous projection is kept until
 * a new one arrives, also after an error.
 */
import { useEffect, useState } from "react";
import type { CodeMapProjection, CodeMapStatus } from "../../../contract";
import type { TextKey } from "../../i18n";
import { errorTextOf } from "../status/readStatus";
import { useCodeMapViewStore } from "./codeMapViewStore";

/** The level of the map that the user sees. */
export function useProjection(
  path: string,
  status: CodeMapStatus | null,
  onError: (text: TextKey | null) => void,
) {
  const [projection, setProjection] = useState<CodeMapProjection | null>(null);
  const { focusId, viewMode } = useCodeMapViewStore((store) => store.getProjectState(path));
  // Undefined without a curated map that has content, which keeps the effect from asking.
  const builtAt = status?.curated && status.health !== "empty" ? status.builtAtIso : undefined;
  useEffect(() => {
    if (builtAt === undefined) return;
    let isCurrent = true;
    window.hostAPI?.codeMapProject({ projectPath: path, focusId, viewMode }).then(
      (answer) => {
        if (!isCurrent) return;
        if ("code" in answer) return onError(errorTextOf(answer.code));
        setProjection(answer);
        onError(null);
        // The host may answer with another focus than the requested one. Storing it keeps the
        // store in step and leads to one more request.
        if (answer.focusId !== focusId) useCodeMapViewStore.getState().setFocusId(path, answer.focusId);
      },
      () => isCurrent && onError(errorTextOf()),
    );
    return () => {
      isCurrent = false;
    };
  }, [path, builtAt, focusId, viewMode, onError]);
  return projection;
}

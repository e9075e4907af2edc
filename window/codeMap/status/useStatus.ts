/*
 * Holds the build status of one project, loaded for the path and then replaced by the host's
 * change events. Polling adds to the events in three states of the map. Only the load in the
 * effect reports an error: a failed refresh is silent and keeps the last status.
 */
import { useCallback, useEffect, useState } from "react";
import type { CodeMapStatus } from "../../../contract";
import { normalizePath } from "../../core";
import type { TextKey } from "../../i18n";
import { errorTextOf } from "./readStatus";

export function useStatus(path: string, onError: (text: TextKey) => void) {
  const [status, setStatus] = useState<CodeMapStatus | null>(null);
  const load = useCallback(async () => {
    const answer = await window.hostAPI?.codeMapStatus(path);
    if (answer) setStatus(answer);
  }, [path]);
  const refresh = useCallback(() => load().catch(() => {}), [load]);

  useEffect(() => {
    load().catch(() => onError(errorTextOf()));
    // An event without a project root is accepted too. Both paths are normalized before they are
    // compared, since their spelling may differ.
    return window.hostAPI?.onCodeMapStatusChanged((_event, next) => {
      if (!next.projectRoot || normalizePath(next.projectRoot) === normalizePath(path)) setStatus(next);
    });
  }, [path, load, onError]);

  const { health = "empty", build } = status ?? {};
  usePolling(health === "empty" || health === "building", refresh, 4000);
  usePolling(build?.state === "paused" && build.pauseReason === "interrupted", refresh, 500, 3000);
  usePolling(build?.state === "building" && build.kind === "update", refresh, 1000);
  return { status, refresh };
}

function usePolling(
  isOn: boolean,
  refresh: () => void,
  everyMs: number,
  forMs = Number.POSITIVE_INFINITY,
): void {
  useEffect(() => {
    if (!isOn) return;
    let waited = 0;
    const timer = setInterval(() => {
      refresh();
      waited += everyMs;
      // With 500 and 3000, `waited` reaches 3000 at the sixth poll, which is the last. The default
      // of infinity polls until `isOn` changes.
      if (waited >= forMs) clearInterval(timer);
    }, everyMs);
    return () => clearInterval(timer);
  }, [isOn, refresh, everyMs, forMs]);
}

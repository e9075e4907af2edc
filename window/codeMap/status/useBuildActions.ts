/*
 * Wraps the host's requests to start, resume and stop a build as click handlers that share one
 * busy marker. An accepted request is followed by a refresh of the status, while a refused start
 * or resume can become an error text. A request that rejects is only logged, and the marker is
 * cleared in either case.
 */
import { useState } from "react";
import { getErrorMessage } from "../../core";
import type { TextKey } from "../../i18n";
import { LogCategory, logger } from "../../logger";
import { errorTextOf } from "./readStatus";

type Action = "start" | "resume" | "stop";

export type BuildActions = Record<Action, () => void> & { busy: Action | null };

export function useBuildActions(
  projectPath: string,
  refresh: () => Promise<void>,
  onError: (text: TextKey) => void,
): BuildActions {
  const [busy, setBusy] = useState<Action | null>(null);
  const action = (marker: Action, name: string, work: () => Promise<void>) => () => {
    setBusy(marker);
    work()
      .catch((error) =>
        logger.warn(LogCategory.GRAPH, `[CodeMap] ${name} request failed: {}`, getErrorMessage(error)),
      )
      .finally(() => setBusy(null));
  };
  return {
    busy,
    start: action("start", "rebuild", async () => {
      const { started, code } = (await window.hostAPI?.codeMapRebuild(projectPath)) ?? {};
      // A build that is already running is what the user asked for, so it counts as a success.
      if (started || code === "ALREADY_BUILDING") await refresh();
      else if (code) onError(errorTextOf(code));
    }),
    resume: action("resume", "resume", async () => {
      // NOTHING_TO_RESUME leads to a refresh and not to an error, since the status on display may
      // be out of date.
      const answer = await window.hostAPI?.codeMapResume(projectPath);
      if (
        !answer ||
        answer.started ||
        answer.code === "ALREADY_BUILDING" ||
        answer.code === "NOTHING_TO_RESUME"
      )
        await refresh();
      else onError(errorTextOf(answer.code));
    }),
    stop: action("stop", "stop", async () => {
      const answer = await window.hostAPI?.codeMapStop(projectPath);
      if (answer && !answer.stopped)
        logger.warn(
          LogCategory.GRAPH,
          "[CodeMap] stop did not pause a build: {} ({})",
          answer.code,
          answer.message,
        );
      // Also runs when nothing was stopped, because the build may have ended in the meantime.
      await refresh();
    }),
  };
}

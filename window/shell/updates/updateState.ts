/*
 * Turns the host's update events into one state object that the card can draw. Each handler works
 * from the current state, because events can repeat or come late. The setter is returned too, so
 * that clicks can change the same state.
 */
import { useState } from "react";
import type { UpdateProgress } from "../../../contract";
import { useHostEvent } from "../app/useHostEvent";

/**
 * `progress` belongs to the download and `error` to the phase of that name; both are absent before
 * there is anything to report.
 */
export interface UpdateState {
  phase: "available" | "downloading" | "ready" | "up-to-date" | "error";
  version?: string;
  releaseNotes?: string;
  progress?: UpdateProgress;
  error?: string;
  /** the card is shrunk to a small button */
  collapsed: boolean;
}

/** The state of the update as the host reports it; null while there is nothing to show. */
export function useUpdateEvents() {
  const [state, setState] = useState<UpdateState | null>(null);
  /** Ignores news about a download that has already ended. */
  const whileBusy = (change: (now: UpdateState) => Partial<UpdateState>) =>
    setState((now) =>
      now?.phase === "available" || now?.phase === "downloading" ? { ...now, ...change(now) } : now,
    );

  // A repeated announcement of the version that is being downloaded or is ready changes nothing.
  // Another version starts over with "available". The card is expanded unless `expand` is exactly
  // false.
  useHostEvent("update-available", ({ version, releaseNotes, expand }) =>
    setState((now) =>
      (now?.phase === "downloading" || now?.phase === "ready") && now.version === version
        ? now
        : { phase: "available", version, releaseNotes, collapsed: expand === false },
    ),
  );
  // `collapsed` stands before the spread, so it is a default for when there was no state yet; a
  // card that the user has shrunk stays shrunk.
  useHostEvent("update-downloading", ({ version }) =>
    setState((now) => ({
      collapsed: false,
      ...now,
      phase: "downloading",
      version: version || now?.version,
      progress: undefined,
    })),
  );
  useHostEvent("update-download-progress", (progress) =>
    whileBusy(() => ({ phase: "downloading", progress })),
  );
  useHostEvent("update-downloaded", ({ version }) =>
    whileBusy((now) => ({ phase: "ready", version: version || now.version })),
  );
  useHostEvent("update-not-available-manual", ({ version }) =>
    setState({ phase: "up-to-date", version, collapsed: false }),
  );
  // Expands the card, so that a failure doesn't stay hidden behind the small button.
  useHostEvent("update-error", ({ error }) =>
    whileBusy(() => ({ phase: "error", error, progress: undefined, collapsed: false })),
  );
  return [state, setState] as const;
}

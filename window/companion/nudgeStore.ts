/*
 * Keeps the companion's current nudge and passes its text to the caption store, so that both
 * change together in setNudge. followNudges feeds it from the host's first answer and from later
 * events until its returned function is called. Acknowledging clears the nudge here first and then
 * reports it to the host.
 */
import { create } from "zustand";
import { type CompanionNudge, isCompanionActionId, isRecord } from "../../contract";
import { getErrorMessage, LogCategory, logger } from "../core";
import { useCompanionCaptionStore } from "./logo/captionStore";

const RETRY_MS = 50;

interface NudgeState {
  nudge: CompanionNudge | null;
  setNudge(nudge: CompanionNudge | null): void;
  acknowledge(): void;
}

/**
 * Empty strings fail too, since the test ends with the text itself after its type.
 */
const isValidCompanionNudge = (value: unknown): value is CompanionNudge =>
  isRecord(value) &&
  [value.id, value.triggerKey, value.suggestionText].every((text) => typeof text === "string" && text) &&
  Number.isInteger(value.ts) &&
  Number(value.ts) > 0 &&
  (value.suggestedActionId === undefined || isCompanionActionId(value.suggestedActionId));

export const useCompanionNudgeStore = create<NudgeState>()((set, get) => ({
  nudge: null,
  setNudge(nudge) {
    set({ nudge });
    const caption = useCompanionCaptionStore.getState();
    if (nudge) caption.show(nudge.suggestionText);
    else caption.hide();
  },
  acknowledge() {
    const id = get().nudge?.id;
    if (!id) return;
    // Cleared before the report, so a second call finds no id and reports nothing.
    get().setNudge(null);
    void tellAcknowledged(id);
  },
}));

/**
 * Reports to the host that the user has seen a nudge, which is a suggestion by the companion. After a second
 * failure nothing is done, because nudges expire in the host.
 */
async function tellAcknowledged(id: string): Promise<void> {
  const { acknowledgeNudge } = window.hostAPI.companion;
  try {
    await acknowledgeNudge(id);
  } catch (error) {
    logger.warn(
      LogCategory.RENDERER,
      "[Companion] acknowledgeNudge IPC failed, retrying after {}ms: {}",
      RETRY_MS,
      getErrorMessage(error),
    );
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    // Another nudge in the store ends the retry; an empty store counts as the same id and lets it
    // go on.
    if ((useCompanionNudgeStore.getState().nudge?.id ?? id) !== id) return;
    await acknowledgeNudge(id).catch((again) =>
      logger.error(
        LogCategory.RENDERER,
        "[Companion] acknowledgeNudge retry also failed; engine TTL will recover: {}",
        getErrorMessage(again),
      ),
    );
  }
}

export function followNudges(): () => void {
  const { companion } = window.hostAPI;
  const { setNudge } = useCompanionNudgeStore.getState();
  // Set by the first event, because the answer to getActiveNudge may be older than that event and
  // could bring back a withdrawn nudge.
  let isAnswerStale = false;
  companion.getActiveNudge().then(
    ({ data }) => !isAnswerStale && isValidCompanionNudge(data?.nudge) && setNudge(data.nudge),
    (error) =>
      logger.warn(LogCategory.RENDERER, "[Companion] getActiveNudge hydration failed: {}", String(error)),
  );
  const stop = window.hostAPI.ipc.on("companion:proactive-nudge", (_event, news) => {
    isAnswerStale = true;
    // An invalid raise leaves the current nudge in place. Other news counts only for the nudge
    // held now; if it isn't a withdrawal, it starts the speech of the caption.
    if (news.kind === "raise") {
      if (isValidCompanionNudge(news.nudge)) setNudge(news.nudge);
    } else if (useCompanionNudgeStore.getState().nudge?.id !== news.nudgeId) return;
    else if (news.kind === "withdraw") setNudge(null);
    else useCompanionCaptionStore.getState().setSpeaking(true);
  });
  return () => {
    isAnswerStale = true;
    stop();
    setNudge(null);
  };
}

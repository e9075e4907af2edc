import { create } from "zustand";
import { type CompanionNudge, isCompanionActionId, isRecord } from "../../contract";
import { LogCategory, logger } from "../core";
import { useCompanionCaptionStore } from "./logo/captionStore";

interface NudgeState {
  nudge: CompanionNudge | null;
  setNudge(nudge: CompanionNudge | null): void;
  acknowledge(): void;
}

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
    get().setNudge(null);
    window.hostAPI.companion
      .acknowledgeNudge(id)
      .catch((error) =>
        logger.warn(LogCategory.RENDERER, "[Companion] acknowledgeNudge failed: {}", String(error)),
      );
  },
}));

export function followNudges(): () => void {
  const { companion } = window.hostAPI;
  const { setNudge } = useCompanionNudgeStore.getState();
  let isAnswerStale = false;
  companion.getActiveNudge().then(
    ({ data }) => !isAnswerStale && isValidCompanionNudge(data?.nudge) && setNudge(data.nudge),
    (error) =>
      logger.warn(LogCategory.RENDERER, "[Companion] getActiveNudge hydration failed: {}", String(error)),
  );
  const stop = window.hostAPI.ipc.on("companion:proactive-nudge", (_event, news) => {
    isAnswerStale = true;
    if (news.kind === "raise") {
      if (isValidCompanionNudge(news.nudge)) setNudge(news.nudge);
    } else if (useCompanionNudgeStore.getState().nudge?.id === news.nudgeId) setNudge(null);
  });
  return () => {
    isAnswerStale = true;
    stop();
    setNudge(null);
  };
}

import { create } from "zustand";
import { keepDraft, readDraft } from "../session/drafts";
import type { PanelSession } from "./openPanelSession";

export type TalkMode = "voice" | "text";

interface TalkState {
  /** from the panel's first showing until the user ends it: what covers or replaces the panel leaves it going */
  isOpen: boolean;
  isInSight: boolean;
  /** The companion covered its panel itself, so whoever speaks with it is still heard; its button tells. */
  hearsOnBehind: boolean;
  hears: boolean;
  /** each is a conversation of its own */
  attempt: number;
  /** the user waits for an answer that the last one didn't give */
  asksAgain: boolean;
  session?: PanelSession;
  chosenMode?: TalkMode;
  /** Whoever chose to type isn't listened to in the next talk either. */
  prefersText?: boolean;
  hasMicrophone?: boolean;
  /** what stands in the field */
  draft: string;
}

export const useCompanionTalkStore = create<TalkState>()(() => ({
  isOpen: false,
  isInSight: false,
  hearsOnBehind: false,
  hears: false,
  attempt: 0,
  asksAgain: false,
  draft: readDraft("panel"),
}));

export const useIsTalkOpen = (): boolean => useCompanionTalkStore(({ isOpen }) => isOpen);
/** Whether the microphone is on while nothing but the companion's button tells. */
export const useHearsBehind = (): boolean =>
  useCompanionTalkStore(({ hears, isInSight }) => hears && !isInSight);

const { setState } = useCompanionTalkStore;

export function setDraft(draft: string): void {
  setState({ draft });
  keepDraft("panel", draft);
}

/** Whoever speaks goes on by text when the microphone is gone, and by voice when it's back. */
export const noteMicrophone = (hasMicrophone: boolean): void =>
  setState(({ hasMicrophone: hadOne, chosenMode }) => ({
    hasMicrophone,
    chosenMode: hadOne && !hasMicrophone && chosenMode === "voice" ? undefined : chosenMode,
  }));

export const beginAnew = (asksAgain = false): void =>
  setState(({ attempt }) => ({ attempt: attempt + 1, asksAgain }));

export const chooseMode = (chosenMode: TalkMode): void =>
  setState({ chosenMode, prefersText: chosenMode === "text" });

export const hangUp = (): void =>
  setState(({ prefersText }) => ({
    isOpen: false,
    hearsOnBehind: false,
    hears: false,
    session: undefined,
    chosenMode: prefersText ? "text" : undefined,
  }));

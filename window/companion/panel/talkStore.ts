import { create } from "zustand";
import { keepDraft, readDraft } from "../session/drafts";
import type { PanelSession } from "./openPanelSession";

export type TalkMode = "voice" | "text";

interface TalkState {
  /** true from the first time the panel is shown until the conversation ends, even while the panel is hidden */
  isOpen: boolean;
  isInSight: boolean;
  /** The companion itself has covered the panel, so the microphone stays on. The companion's button shows this. */
  hearsOnBehind: boolean;
  hears: boolean;
  /** increases with each new conversation */
  attempt: number;
  /** the last conversation failed to answer, so the new one must */
  asksAgain: boolean;
  session?: PanelSession;
  chosenMode?: TalkMode;
  /** The user chose to type, so the next conversation starts without the microphone too. */
  prefersText?: boolean;
  hasMicrophone?: boolean;
  /** the text of the input field */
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
/** Whether the microphone is on while the panel is hidden, so that only the companion's button shows it. */
export const useHearsBehind = (): boolean =>
  useCompanionTalkStore(({ hears, isInSight }) => hears && !isInSight);

const { setState } = useCompanionTalkStore;

export function setDraft(draft: string): void {
  setState({ draft });
  keepDraft("panel", draft);
}

/** Switches a spoken conversation to text when the microphone is lost, and back when there is one again. */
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

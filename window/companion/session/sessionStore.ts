import { create } from "zustand";
import type { CompanionMessage, CompanionResponseMode } from "../../../contract";

export interface CompanionSessionState {
  messages: CompanionMessage[];
  livePartial: string | null;
  /** how the companion answers */
  mode: CompanionResponseMode;
  lifecycleState: "closed" | "active" | "soft-paused";
  activeProjectRoot: string | null;
  /** when the companion started to speak; 0 while it's silent */
  speakStartedAt: number;
  isListening: boolean;
  /** true from a typed message until the end of its answer */
  isAwaitingReply: boolean;
  /** the companion is preparing an answer and hasn't started to speak */
  isThinking: boolean;
  panelStatus: "idle" | "connecting" | "ready" | "error";
  panelError: { message: string; code?: string } | null;
}

export const useCompanionSessionStore = create<CompanionSessionState>()(() => ({
  messages: [],
  livePartial: null,
  mode: "either",
  lifecycleState: "closed",
  activeProjectRoot: null,
  speakStartedAt: 0,
  isListening: false,
  isAwaitingReply: false,
  isThinking: false,
  panelStatus: "idle",
  panelError: null,
}));

/** Sets the mode without saving it. */
export const hydrateMode = (mode: CompanionResponseMode): void => useCompanionSessionStore.setState({ mode });

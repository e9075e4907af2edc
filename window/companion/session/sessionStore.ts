import { create } from "zustand";
import type { CompanionMessage, CompanionResponseMode } from "../../../contract";

export interface CompanionSessionState {
  messages: CompanionMessage[];
  livePartial: string | null;
  /** how it answers */
  mode: CompanionResponseMode;
  lifecycleState: "closed" | "active" | "soft-paused";
  activeProjectRoot: string | null;
  /** when its voice began; 0 while it's silent */
  speakStartedAt: number;
  isListening: boolean;
  /** from a typed message until the end of its answer */
  isAwaitingReply: boolean;
  /** it works on an answer, and hasn't begun to speak */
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

/** Takes the stored mode over, without storing it again. */
export const hydrateMode = (mode: CompanionResponseMode): void => useCompanionSessionStore.setState({ mode });

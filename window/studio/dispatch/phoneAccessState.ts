/*
 * Reduces the host's connection status to one of seven states. The state is then the key for its
 * tone and its title text, and the tone is the key for a colour.
 */
import type { RemoteAccessStatus } from "../../../contract";

export type PhoneAccessState = "checking" | "active" | "ready" | "connecting" | "signIn" | "restart" | "off";

/** Depends only on the connection, because the user's setting doesn't tell whether a phone can connect. */
export function phoneAccessState(status: RemoteAccessStatus | null): PhoneAccessState {
  // Null means that no status has been received yet, which is not the same as "off".
  if (!status) return "checking";
  switch (status.connection) {
    case "connected":
      // A connection with 0 attached clients is "ready", with 1 or more "active".
      return status.attachedClientCount > 0 ? "active" : "ready";
    case "connecting":
      return "connecting";
    case "unregistered":
      return "signIn";
    case "unavailable":
      return "restart";
    default:
      return "off";
  }
}

const TONES = {
  active: "live",
  ready: "live",
  connecting: "working",
  signIn: "attention",
  restart: "attention",
  off: "idle",
  checking: "idle",
} as const;

export const phoneAccessTone = (state: PhoneAccessState) => TONES[state];

export const PHONE_ACCESS_TONE_COLOURS = {
  live: "var(--vantre-unifiedUi-successText)",
  working: "var(--vantre-unifiedUi-secondaryText)",
  attention: "var(--vantre-unifiedUi-warningText)",
  idle: "var(--vantre-unifiedUi-mutedText)",
} as const;

/**
 * For example, "ready" gives `common:studio.dispatch.ready.title`, while "checking" has no
 * `.title` part.
 */
export const titleKeyOf = (state: PhoneAccessState) =>
  state === "checking"
    ? "common:studio.dispatch.checking"
    : (`common:studio.dispatch.${state}.title` as const);

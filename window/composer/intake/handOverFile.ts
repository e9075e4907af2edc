import { offer, type WindowEvents } from "../../bridge";

/** Attaches a file to the message of a chat, by default the active one. Returns whether a chat accepted it. */
export const handOverFile = (detail: WindowEvents["vantre-attach-file"]): boolean =>
  offer("vantre-attach-file", detail);

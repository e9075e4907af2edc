import { offer, type WindowEvents } from "../../bridge";

/** Gives a file to the message of a chat, by default the one in front. Answers whether there is one that took it. */
export const handOverFile = (detail: WindowEvents["vantre-attach-file"]): boolean =>
  offer("vantre-attach-file", detail);

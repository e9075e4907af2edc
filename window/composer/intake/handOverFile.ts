import { offer } from "../../bridge";

/** Gives a file to the message of the chat that is in front. Answers whether there is one that took it. */
export const handOverFile = (detail: { file: File } | { filePath: string }): boolean =>
  offer("vantre-attach-file", detail);

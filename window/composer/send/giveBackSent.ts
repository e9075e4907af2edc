import { draftOf, promptInputStore } from "../../chat";
import { useRemoteSessionStore } from "../../context";
import { selectFiles } from "../chatInput/selectedFiles";
import type { Submission } from "./submission";

const returning: Submission[] = [];

/** Puts a message that couldn't be sent back into the composer, and selects its files again. */
export function giveBackSent(submission: Submission): void {
  returning.push(submission);
  // If the host stops, all waiting messages come back at once. Each is put before the existing text, so the
  // last message has to be put back first.
  if (returning.length === 1) setTimeout(() => returning.splice(0).reverse().forEach(giveBack));
}

function giveBack({ chatId, projectPath, input, messageId: id, selectedPaths }: Submission): void {
  promptInputStore.getState().giveBack(chatId, [{ ...draftOf(input), id }], projectPath);
  selectFiles(chatId, selectedPaths);
  useRemoteSessionStore.getState().dropQueued(chatId, id);
}

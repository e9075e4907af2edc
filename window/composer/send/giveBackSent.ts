import { draftOf, promptInputStore } from "../../chat";
import { useRemoteSessionStore } from "../../context";
import type { Submission } from "./submission";

const returning: Submission[] = [];

/** Puts a message back into its composer that couldn't be sent. */
export function giveBackSent(submission: Submission): void {
  returning.push(submission);
  // When the host ends, all waiting messages come back at once. Each goes before the text that is there, so the
  // last one is put back first.
  if (returning.length === 1) setTimeout(() => returning.splice(0).reverse().forEach(giveBack));
}

function giveBack({ chatId, projectPath, input, messageId: id }: Submission): void {
  promptInputStore.getState().giveBack(chatId, [{ ...draftOf(input), id }], projectPath);
  useRemoteSessionStore.getState().dropQueued(chatId, id);
}

import { hostAPI } from "../hostAPI";
import { isShown } from "./drafts";
import { promptInputStore } from "./promptInputStore";

/** Removes a draft from the composer once another window has sent it. Otherwise it could be sent twice. */
export const followSentDrafts = (): void =>
  void hostAPI().unsentMessages?.onSent(({ chatId, ids }) => {
    if (isShown(chatId, ids)) promptInputStore.getState().discard(chatId);
  });

import { hostAPI } from "../hostAPI";
import { isShown } from "./drafts";
import { promptInputStore } from "./promptInputStore";

/** A draft that another window has sent leaves the composer here, or it could be sent twice. */
export const followSentDrafts = (): void =>
  void hostAPI().unsentMessages?.onSent(({ chatId, ids }) => {
    if (isShown(chatId, ids)) promptInputStore.getState().discard(chatId);
  });

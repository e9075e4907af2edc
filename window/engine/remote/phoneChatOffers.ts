import { create } from "zustand";
import type { PhoneChatOpenRequest } from "../../../contract";

const MOST_OFFERS = 5;

interface PhoneChatOffers {
  /** newest first, at most one for each chat */
  offers: PhoneChatOpenRequest[];
  offer(request: PhoneChatOpenRequest): void;
  dismiss(chatId: string): void;
}

/** Chats that were started on a phone and couldn't be opened automatically. */
export const usePhoneChatOfferStore = create<PhoneChatOffers>()((set) => ({
  offers: [],
  offer: (request) => {
    if (!request.chatId || !request.projectPath) return;
    set(({ offers }) => ({
      offers: [request, ...offers.filter(({ chatId }) => chatId !== request.chatId)].slice(0, MOST_OFFERS),
    }));
  },
  dismiss: (dismissed) =>
    set(({ offers }) => ({ offers: offers.filter(({ chatId }) => chatId !== dismissed) })),
}));

import { useEffect } from "react";
import { useReviewChangesStore } from "../review/reviewChangesStore";

/** Loads a chat's changed files, and keeps their texts up to date for as long as the view shows them. */
export function useReviewedContents(chatId: string): void {
  useEffect(() => {
    const { loadForChat, beginFullContentWatch, endFullContentWatch } = useReviewChangesStore.getState();
    beginFullContentWatch(chatId);
    void loadForChat(chatId);
    return () => endFullContentWatch(chatId);
  }, [chatId]);
}

import { useEffect } from "react";
import { promptInputStore } from "../../chat";
import { canAttachMediaKind } from "../../core";
import { useWindowEvent } from "../../kit";
import { compactChatHistory } from "../compact/compactChatHistory";
import { handleAttachFileEvent } from "../intake/attachFile";
import { readChatModels } from "../models/chatModels";
import type { ComposerPlace } from "./composerContext";

/** Handles window events for this composer. Every visible composer gets all of them. */
export function useComposerEvents({ chatId, editor }: Pick<ComposerPlace, "chatId" | "editor">): void {
  useWindowEvent("cycle-workflow-mode", () => {
    if (isActiveChat(chatId)) promptInputStore.getState().cycleWorkflowMode();
  });
  useWindowEvent("chat:compact", (detail) => {
    if (!detail?.sessionId || detail.sessionId === chatId) void compactChatHistory(chatId);
  });
  useWindowEvent("vantre-attach-file", (detail, event) => {
    if ("file" in detail ? !isDroppedOn(chatId, detail.chatId) : !isActiveChat(chatId)) return;
    // This tells the sender of the event that the file was accepted.
    event.preventDefault();
    const supportsNativePdf = canAttachMediaKind("pdf", readChatModels(chatId).effectivePreset);
    void handleAttachFileEvent(chatId, detail, supportsNativePdf);
  });

  useFocusRequests(chatId, editor);
}

const isActiveChat = (chatId: string): boolean => promptInputStore.getState().getActiveSessionId() === chatId;

/** A file that is dropped outside of all chats goes to the active one, unless a dialog covers that chat. */
function isDroppedOn(chatId: string, target?: string): boolean {
  if (target) return target === chatId;
  const view = document.getElementById(`composer-${chatId}`);
  if (!view || !isActiveChat(chatId)) return false;
  const { x, y, width, height } = view.getBoundingClientRect();
  return view.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}

function useFocusRequests(chatId: string, editor: ComposerPlace["editor"]): void {
  useEffect(
    () =>
      promptInputStore.subscribe(
        (state) => state._focusRevision,
        () => isActiveChat(chatId) && editor.current?.focus(),
      ),
    [chatId, editor],
  );
}

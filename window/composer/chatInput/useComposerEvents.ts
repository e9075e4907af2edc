import { type RefObject, useEffect, useRef } from "react";
import { promptInputStore, usePromptInputStore } from "../../chat";
import { canAttachMediaKind } from "../../core";
import { useWindowEvent } from "../../kit";
import { compactChatHistory } from "../compact/compactChatHistory";
import { handleAttachFileEvent } from "../intake/attachFile";
import { readChatModels } from "../models/chatModels";
import { hasContent } from "../send/submission";
import { submitChatInput } from "../send/submitChatInput";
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
  useSubmitRequests(chatId, editor);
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

/** How long a request to send waits for the message, which may arrive later than the request. */
const CONTENT_LIMIT_MS = 10_000;

function useSubmitRequests(chatId: string, editor: RefObject<ComposerPlace["editor"]["current"]>): void {
  const revision = usePromptInputStore((state) => state._submitRevision);
  const handled = useRef(revision);
  useEffect(() => {
    if (revision === handled.current) return;
    const { _submitTarget: target, _submitTargetAt: at, getInput } = promptInputStore.getState();
    if (target ? target !== chatId : !isActiveChat(chatId)) return;
    handled.current = revision;
    if (!target) return void submitChatInput(chatId, editor.current);

    const end = () => {
      stop();
      clearTimeout(timer);
      promptInputStore.setState({ _submitTarget: null, _submitTargetAt: 0 });
    };
    const sendWhenThere = () => {
      if (!hasContent(getInput(chatId))) return;
      end();
      void submitChatInput(chatId, editor.current);
    };
    const timer = setTimeout(end, Math.max(0, at + CONTENT_LIMIT_MS - Date.now()));
    const stop = promptInputStore.subscribe(sendWhenThere);
    sendWhenThere();
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [revision, chatId, editor]);
}

import type { WindowPart } from "../../../contract";
import { isLocalPreset } from "../../catalogue";
import { chatStore, getMountedTabStoreActions, promptInputStore } from "../../chat";
import { useGlobalStore } from "../../core";
import { activeChatId } from "./actionRuns";

const MOST_MESSAGES = 12;
const MOST_LETTERS = 300;

/** Describes what the user sees, for a model that is asked to change it. */
export function describeWindow(part: WindowPart, isModelLocal: boolean): unknown {
  const { tabs = [], activeTabId } = getMountedTabStoreActions()?.getState() ?? {};
  if (part === "tabs")
    return tabs.map(({ id, title, type }, index) => ({ index, title, type, isActive: id === activeTabId }));
  const chatId = activeChatId();
  if (!chatId) return "No chat is in front.";
  const { text, attachments } = promptInputStore.getState().openInput(chatId);
  const preset = chatStore.getState().getChatStateBySession(chatId)?.mainModelPreset;
  if (!isModelLocal && isLocalPreset(preset, useGlobalStore.getState().providers))
    return "This chat runs on the user's own machine, and its text stays there.";
  // Reads only this chat's messages: chats in other panes may use a local model, and then their text stays on this
  // machine.
  const ownRows = `[data-component="ChatMessages"][data-session-id="${CSS.escape(chatId)}"] [data-message-row]`;
  const rows = [...document.querySelectorAll(ownRows)].filter((row) => row.checkVisibility());
  return {
    id: chatId,
    title: tabs.find(({ id }) => id === chatId)?.title,
    draft: text,
    attachments: attachments.length,
    lastMessages: rows.slice(-MOST_MESSAGES).map((row) => ({
      messageId: row.getAttribute("data-message-id"),
      text: row.textContent?.slice(0, MOST_LETTERS),
    })),
  };
}

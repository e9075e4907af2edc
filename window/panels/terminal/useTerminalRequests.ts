import { chatStore, useTabActions, useTabStoreContext } from "../../chat";
import { handleTerminalCapture, type TerminalOutput } from "../../composer";
import { useShortcut } from "../../keyboard";
import { useWindowEvent } from "../../kit";
import { createCommandQueue } from "./commandQueue";

const loadTerminals = () => import("./openTerminals");

const enqueueCommand = createCommandQueue();

/** Handles requests from the rest of the window, even before the terminal code is loaded. */
export function useTerminalRequests(projectPath: string, expand: () => void): void {
  const tabs = useTabStoreContext();
  const { handleAddChat, handleSelectTab } = useTabActions();
  const addToPrompt = (output: TerminalOutput) => {
    // Shows the chat, which may be behind another tab, with its new draft.
    const add = (chatId: string) => {
      handleTerminalCapture(chatId, output);
      handleSelectTab(chatId);
    };
    const chats = tabs.getState().tabs.filter(({ type }) => type === "chat");
    const activeId = chatStore.getState().getActiveSessionId();
    const [latest] = chats.toSorted((a, b) => b.updatedAt - a.updatedAt);
    const chat = chats.find(({ id }) => id === activeId) ?? latest;
    if (chat) add(chat.id);
    else void handleAddChat({ onTabCreated: add });
  };

  // Starts the terminal before the panel opens. Otherwise the panel would start another one itself.
  const open = async (how: "newTerminal" | "splitTerminal", folder?: string) => {
    void (await loadTerminals())[how](projectPath, { folder });
    expand();
  };

  useWindowEvent("open-terminal-at-path", ({ path }) => void open("newTerminal", path));
  useWindowEvent("vantre-terminal-execute", (command) =>
    enqueueCommand(command, async () => {
      expand();
      return (await loadTerminals()).showWaitingShell(projectPath);
    }),
  );
  useWindowEvent("terminal-capture", addToPrompt);
  useShortcut("newTerminal", () => void open("newTerminal"));
  useShortcut("splitTerminal", () => void open("splitTerminal"));
}

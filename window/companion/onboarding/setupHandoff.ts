import type { Tab } from "../../../contract";
import { DEFAULT_CHAT_TITLE, promptInputStore } from "../../chat";
import { useGlobalStore } from "../../core";

interface Handoff {
  projectPath: string;
  chatId: string;
  firstPrompt: string;
}

/**
 * Opens the chat as the new project's tab, with its first message in the composer. Only the user can send it, because a
 * model wrote it.
 */
export async function prepareSetupChat({ projectPath, chatId, firstPrompt }: Handoff): Promise<void> {
  const now = Date.now();
  // The default title, which is replaced when the first message is sent.
  const title = DEFAULT_CHAT_TITLE;
  const tab: Tab = {
    isActive: true,
    id: chatId,
    chatId,
    type: "chat",
    title,
    createdAt: now,
    updatedAt: now,
  };
  promptInputStore.getState().writeText(chatId, firstPrompt, projectPath);
  const { chatCreateChat, chatSaveTabState } = window.hostAPI;
  await chatCreateChat(projectPath, title, chatId)
    .then(() => {
      const { workspaceMode } = useGlobalStore.getState();
      return chatSaveTabState(projectPath, { tabs: [tab], activeTabId: chatId }, workspaceMode);
    })
    .catch(() => {});
}

import type { Tab } from "../../../contract";
import { DEFAULT_CHAT_TITLE, promptInputStore } from "../../chat";
import { useGlobalStore } from "../../core";

interface Handoff {
  projectPath: string;
  chatId: string;
  firstPrompt: string;
}

/**
 * Makes the chat the new project's open tab. The first message waits in its composer: a model wrote it, so only
 * the user can send it.
 */
export async function prepareSetupChat({ projectPath, chatId, firstPrompt }: Handoff): Promise<void> {
  const now = Date.now();
  // The chat gets a title of its own with its first message.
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

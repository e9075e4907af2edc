import type { Tab } from "../../../contract";
import { chatStore, promptInputStore } from "../../chat";
import { pathBaseName } from "../../core";
import { pathSep } from "../../files";
import { activeModels } from "../session/activeModels";

const DEADLINE_MS = 15_000;

interface Handoff {
  projectPath: string;
  chatId: string;
  firstPrompt: string;
}

/** Makes the chat the new project's open tab, and sends the first prompt when it's there. */
export async function handOverSetupChat(handoff: Handoff): Promise<void> {
  const { projectPath, chatId } = handoff;
  const now = Date.now();
  const tab: Tab = {
    isActive: true,
    id: chatId,
    chatId,
    type: "chat",
    title: pathBaseName(projectPath, pathSep),
    createdAt: now,
    updatedAt: now,
  };
  await window.hostAPI.chatSaveTabState(projectPath, { tabs: [tab], activeTabId: chatId }).catch(() => {});
  void sendFirstPrompt(handoff);
}

/** What can't be sent stays in the composer. */
async function sendFirstPrompt({ chatId, firstPrompt }: Handoff): Promise<void> {
  const isOpen = () => promptInputStore.getState()._activeSessionId === chatId;
  for (const until = Date.now() + DEADLINE_MS; !isOpen() && Date.now() < until; )
    await new Promise((resolve) => setTimeout(resolve, 50));
  const { setInput, requestSubmit } = promptInputStore.getState();
  setInput(chatId, { text: firstPrompt });
  const { mainPreset } = activeModels();
  if (!isOpen() || !mainPreset) return;
  const { ensureSessionHydrated, setSessionModelPresets } = chatStore.getState();
  await ensureSessionHydrated(chatId)
    .then(() => setSessionModelPresets(chatId, mainPreset, null))
    .then(
      () => requestSubmit(chatId),
      () => {},
    );
}

import {
  getChatRegistryStore,
  getChatStorage,
  promptInputStore,
  type TabStore,
  updateChatPermissionMode,
} from "../../chat";
import { useRoutinesStore } from "../../routines";
import {
  type NewChatOptions,
  type StudioProjectAction,
  useStudioProjectsStore,
} from "../store/studioProjectsStore";

export async function runProjectAction(
  tabs: TabStore,
  action: StudioProjectAction,
  mainModelPreset: NewChatOptions["mainModelPreset"],
): Promise<void> {
  const { projectPath: path } = action;
  const { tabs: open, handleSelectTab, openSingletonTab } = tabs.getState();
  if (action.kind === "newChat") return startChat(tabs, path, { mainModelPreset, ...action });
  if (action.kind === "openTab") return void openSingletonTab(action.type);
  if (action.kind === "openChat") {
    if (open.some(({ id }) => id === action.chatId))
      return handleSelectTab(action.chatId, { moveToActivePane: true });
    return void (await getChatRegistryStore(path).getState().reopenChat(action.chatId));
  }
  const from = { kind: "project", path } as const;
  useRoutinesStore
    .getState()
    .setView(
      action.kind === "openRoutine"
        ? { kind: "detail", routineId: action.routineId, from }
        : { kind: "editor", prefill: { name: "", targetProject: path, triggers: [] }, from },
    );
  openSingletonTab("routines");
}

async function startChat(tabs: TabStore, projectPath: string, options: NewChatOptions): Promise<void> {
  const { studioMode, initialText, attachments, permissionMode, mainModelPreset, autoSend, onTextTaken } =
    options;
  const prompt = autoSend ? initialText : undefined;
  const text = prompt ? undefined : initialText;
  const input = promptInputStore.getState();

  /** Must run before a text is sent, because only chats in the composer's store get the studio's system prompts. */
  const prepare = (chatId: string) => {
    if (text || attachments) {
      input.setInput(chatId, { ...(text && { text }), ...(attachments && { attachments }) });
      input.announceHandoff();
    }
    if (studioMode) input.presetStudioMode(chatId, studioMode, projectPath);
    else input.clearStudioMode(chatId, projectPath);
    tabs.getState().handleSelectTab(chatId, { moveToActivePane: true });
  };

  const storage = getChatStorage(projectPath);
  let chatId = prompt
    ? undefined
    : tabs.getState().tabs.find(({ id, type }) => type === "chat" && storage.isEphemeral(id))?.id;
  if (chatId) {
    prepare(chatId);
    if (permissionMode !== undefined)
      await updateChatPermissionMode({ chatId, projectPath, mode: permissionMode });
  } else {
    chatId = await tabs.getState().handleAddChat({
      prompt,
      mainModelPreset,
      permissionMode,
      ungrouped: true,
      onTabCreated: prepare,
      onPromptKept: () => onTextTaken?.(true),
    });
    if (!chatId) onTextTaken?.(false);
  }
  if (chatId && autoSend && !prompt) input.requestSubmit(chatId);
  await useStudioProjectsStore.getState().loadChats(projectPath);
}

/*
 * Carries out one queued project action on the tabs of the window, which must already show the
 * action's project. New chats take their own path through `startChat`. The other kinds select or
 * open a tab, and those for routines first set the view in the routines store.
 */
import {
  type AddChatOptions,
  getChatRegistryStore,
  getChatStorage,
  promptInputStore,
  type TabStore,
} from "../../chat";
import { useRoutinesStore } from "../../routines";
import {
  type NewChatOptions,
  type StudioProjectAction,
  useStudioProjectsStore,
} from "../store/studioProjectsStore";

type MainModelPreset = AddChatOptions["mainModelPreset"];

export async function runProjectAction(
  tabs: TabStore,
  action: StudioProjectAction,
  mainModelPreset: MainModelPreset,
): Promise<void> {
  const { projectPath: path } = action;
  const { tabs: open, handleSelectTab, openSingletonTab } = tabs.getState();
  if (action.kind === "newChat") return startChat(tabs, path, mainModelPreset, action);
  const { view, setView } = useRoutinesStore.getState();
  if (action.kind === "openTab") {
    // The list is shown instead of the last routine, but a form that the user has begun stays.
    if (action.type === "routines" && view.kind === "detail") setView({ kind: "list" });
    return void openSingletonTab(action.type);
  }
  if (action.kind === "openChat") {
    // A chat that has a tab is selected there, so it isn't opened twice. Otherwise the registry
    // reopens it.
    if (open.some(({ id }) => id === action.chatId))
      return handleSelectTab(action.chatId, { moveToActivePane: true });
    return void (await getChatRegistryStore(path).getState().reopenChat(action.chatId));
  }
  // What remains is a stored routine or the form for a new one, which starts with this project as
  // its target.
  const from = { kind: "project", path } as const;
  setView(
    action.kind === "openRoutine"
      ? { kind: "detail", routineId: action.routineId, from }
      : { kind: "editor", prefill: { name: "", targetProject: path, triggers: [] }, from },
  );
  openSingletonTab("routines");
}

async function startChat(
  tabs: TabStore,
  projectPath: string,
  mainModelPreset: MainModelPreset,
  { studioMode, prompt, onTextTaken }: NewChatOptions,
): Promise<void> {
  /** Must run before a text is sent, because only chats in the composer's store get the studio's system prompts. */
  const prepare = (chatId: string) => {
    const { presetStudioMode, clearStudioMode } = promptInputStore.getState();
    // Clearing matters for a reused chat, which could still have the mode of an earlier action.
    if (studioMode) presetStudioMode(chatId, studioMode, projectPath);
    else clearStudioMode(chatId, projectPath);
    tabs.getState().handleSelectTab(chatId, { moveToActivePane: true });
  };

  const storage = getChatStorage(projectPath);
  // An empty chat is used again, so repeated requests don't pile up tabs. A prompt gets a new chat
  // in any case.
  const unused = tabs.getState().tabs.find(({ id, type }) => type === "chat" && storage.isEphemeral(id));
  if (unused && !prompt) prepare(unused.id);
  else {
    const chatId = await tabs.getState().handleAddChat({
      prompt,
      mainModelPreset,
      ungrouped: true,
      onTabCreated: prepare,
      onPromptKept: () => onTextTaken?.(true),
    });
    // Without a chat id no chat came about, and the caller learns that its text was not taken.
    if (!chatId) onTextTaken?.(false);
  }
  await useStudioProjectsStore.getState().loadChats(projectPath);
}

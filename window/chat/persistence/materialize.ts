import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { needs } from "../needs";
import { getCurrentTabStoreActions } from "../tabs/publishedActions";
import { DEFAULT_CHAT_TITLE, isDefaultChatTitle } from "../titles/chatTitles";
import { forgetEphemeralChat, getEphemeralTitle, isEphemeralChat, requestedChatIds } from "./ephemeralChats";
import { saveModelPresetsToConfigForPath } from "./modelConfigs";
import { toStoragePath } from "./projectPath";

/** The title of a new chat without a title. It doesn't count as a title that the user chose. */
export const UNTITLED_CHAT = "New Chat";

const saveTabLayout = () => getCurrentTabStoreActions()?.saveTabState();

/** Lets the host create a chat that existed only in this window, with its current permission mode. */
export async function ensureChatExists(
  projectPath: string,
  chatId: string,
  fallbackTitle = DEFAULT_CHAT_TITLE,
): Promise<void> {
  if (!isEphemeralChat(projectPath, chatId)) return;
  const title = getEphemeralTitle(projectPath, chatId) || fallbackTitle;
  // The tab is saved at once, since the next page must find it if this one is closed before the host responds.
  requestedChatIds.add(chatId);
  void attemptStep(saveTabLayout);
  const mode = needs.getChatState(chatId)?.permissionMode;
  const created = await hostAPI().chatCreateChat?.(toStoragePath(projectPath), title, chatId, mode);
  if (created !== chatId) throw new Error(`Failed to materialize chat ${chatId} on disk`);
  await promote(projectPath, chatId, title);
}

/** Called when the host has created the chat by itself. Stores the title and permission mode that this window shows. */
export async function adoptMaterializedChat(projectPath: string, chatId: string): Promise<void> {
  if (!isEphemeralChat(projectPath, chatId)) return;
  const title = getEphemeralTitle(projectPath, chatId) || DEFAULT_CHAT_TITLE;
  await promote(projectPath, chatId, title);
  const mode = needs.getChatState(chatId)?.permissionMode;
  if (mode !== undefined)
    await attemptStep(
      () => hostAPI().ipc?.invoke("chat:updatePermissionMode", toStoragePath(projectPath), chatId, mode),
      `Failed to keep the permission mode of chat ${chatId}:`,
    );
  if (isDefaultChatTitle(title) || title === UNTITLED_CHAT) return;
  await attemptStep(
    () => hostAPI().chatRenameChat?.(toStoragePath(projectPath), chatId, title),
    `Failed to keep the title of chat ${chatId}:`,
  );
}

async function promote(projectPath: string, chatId: string, title: string): Promise<void> {
  if (!forgetEphemeralChat(projectPath, chatId)) return;
  const now = Date.now();
  const step = (what: string, run: () => unknown) => attemptStep(run, `Could not ${what} of chat ${chatId}:`);
  await step("record the project", () => needs.setSessionProject(chatId, projectPath));
  await step("list the record", () =>
    needs.upsertChatRecord(projectPath, { id: chatId, title, createdAt: now, updatedAt: now }),
  );
  await step("save the chosen files", () => {
    const paths = needs.getChatState(chatId)?.selectedPaths ?? [];
    return paths.length > 0 && hostAPI().chatSaveSelectedPaths?.(projectPath, chatId, paths);
  });
  await step("save the model", () => {
    const preset = needs.getChatState(chatId)?.mainModelPreset;
    return preset && saveModelPresetsToConfigForPath(projectPath, chatId, preset);
  });
  await step("save the tab", saveTabLayout);
}

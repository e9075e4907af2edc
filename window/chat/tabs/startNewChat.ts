/*
 * Opens chats and browser tabs that are requested from a chat or from elsewhere in the window.
 * Both functions first find the source, which is the given chat or else the active tab, and then
 * the tab store of its project. If that isn't the shown store, its saved tabs are restored before
 * anything is added. Errors are logged and not passed on, so callers can't tell from the promise
 * whether a tab was opened.
 */
import type { ModelPreset, OpenBrowserTabRequest } from "../../../contract";
import { isSamePresetIdentity, resolveMainFromDefaultAndComputed, unlessRetired } from "../../catalogue";
import { LogCategory, logger, useAuthStore, useGlobalStore } from "../../core";
import { chatStore } from "../store/chatStore";
import type { TabStore } from "./access";
import { armSpawnerCloseOnTabCreated } from "./closeSpawnerTab";
import { panesOf } from "./makeTabStore";
import { ensureTabsRestored, storeForSourceChat } from "./tabStoreCache";
import type { AddChatOptions } from "./types";

export interface StartNewChatDetail extends AddChatOptions {
  /** the path of the source chat's project, if the window shows another one */
  sourceProjectDir?: string;
  /** whether to close the source's tab once the new chat is open, after asking the user */
  closeCurrentTab?: boolean;
}

/** If the source chat uses the requested model, its reasoning effort is used too. */
function resolveSpawnedMainModelPreset(
  requested: ModelPreset | null | undefined,
  base: ModelPreset | null,
): ModelPreset | null {
  // Without a requested model, the base is used as it is. An effort in the request wins over the
  // base's.
  if (!requested) return base;
  if (requested.reasoning_effort || !base?.reasoning_effort) return requested;
  // Presets can be equal by identity or by provider and model. The `Boolean` check keeps two
  // presets that both lack these fields from counting as equal.
  const isSameModel =
    isSamePresetIdentity(requested, base) ||
    (Boolean(requested.provider && requested.model) &&
      requested.provider === base.provider &&
      requested.model === base.model);
  return isSameModel ? { ...requested, reasoning_effort: base.reasoning_effort } : requested;
}

function chooseModel({ mainModelPreset, sourceChatId }: StartNewChatDetail): ModelPreset | null {
  const { getChatStateBySession, chatState } = chatStore.getState();
  const { defaultMainModelPreset, providers, apiKeyValidationStatus } = useGlobalStore.getState();
  // Only one preset is checked for retirement: the source chat's, or the current chat's if the
  // source has none. If nothing is left of it, the default is resolved, without trying the current
  // chat's preset after the source's.
  const base =
    unlessRetired(
      (sourceChatId && getChatStateBySession(sourceChatId)?.mainModelPreset) || chatState.mainModelPreset,
      providers,
    ) ||
    resolveMainFromDefaultAndComputed(
      defaultMainModelPreset,
      providers,
      apiKeyValidationStatus,
      useAuthStore.getState().unlimitedTier,
    );
  return resolveSpawnedMainModelPreset(mainModelPreset, base);
}

/** Opens a chat in its source's project. The window doesn't switch to that project. */
export async function startNewChat(shown: TabStore, detail: StartNewChatDetail): Promise<void> {
  const { title, prompt, autoSend, sourceChatId, sourceProjectDir, closeCurrentTab, ...options } = detail;
  logger.info(
    LogCategory.CHAT,
    `[StartNewChat] Creating new chat: title=${title ?? "default"}, prompt=${prompt ? "yes" : "no"}${autoSend === false ? ", autoSend=false" : ""}`,
  );
  try {
    const { activeTabId, tabs } = shown.getState();
    const source = sourceChatId ?? activeTabId;
    // A given source chat counts as a chat even if the shown store has no tab for it. The active
    // tab only counts if its type is chat, so a file tab isn't passed on as the source.
    const isChat = sourceChatId || tabs.some(({ id, type }) => id === source && type === "chat");
    const target = storeForSourceChat(sourceChatId, sourceProjectDir, shown);
    // The active pane belongs to the shown store, so it's no use as a place in another project's
    // store.
    const paneId = options.paneId ?? (target === shown ? panesOf(shown).activePaneId() : undefined);
    const mainModelPreset = chooseModel(detail);
    if (target !== shown) await ensureTabsRestored(target);
    await target.getState().handleAddChat({
      ...options,
      title,
      prompt,
      autoSend,
      paneId,
      mainModelPreset,
      sourceChatId: isChat ? source : undefined,
      // This gets `source` even if it isn't a chat, since the tab to close can be of another type.
      onTabCreated: (tabId) => armSpawnerCloseOnTabCreated(target, tabId, source, closeCurrentTab),
    });
  } catch (error) {
    logger.error(LogCategory.CHAT, `[StartNewChat] Failed to create new chat: ${error}`);
  }
}

export async function openRequestedBrowserTab(
  shown: TabStore,
  request: OpenBrowserTabRequest,
): Promise<void> {
  const { url, title, correlationId, planSeed, sourceChatId, sourceProjectDir } = request;
  logger.info(LogCategory.CHAT, `[OpenBrowserTab] Opening internal browser tab: ${url}`);
  try {
    // Unlike in `startNewChat`, the active tab is passed on as the source whatever its type is.
    const source = sourceChatId ?? shown.getState().activeTabId;
    const target = storeForSourceChat(sourceChatId, sourceProjectDir, shown);
    if (target !== shown) await ensureTabsRestored(target);
    await target.getState().handleOpenBrowserTab(url, title, source, correlationId, planSeed ?? null);
  } catch (error) {
    logger.error(LogCategory.CHAT, `[OpenBrowserTab] Failed to open tab: ${error}`);
  }
}

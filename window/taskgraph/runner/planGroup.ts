import {
  chatStore,
  getUserMessageText,
  isDefaultChatTitle,
  TAB_GROUP_COLORS,
  type TabStore,
} from "../../chat";

const NAME_LENGTH = 40;
/** Used instead of the first free colour, which may be red and look like an error. */
const CALM_COLOR = TAB_GROUP_COLORS[5];

function realTitleOf(sessionId: string, tabStore: TabStore): string | undefined {
  const title = tabStore.getState().tabs.find(({ id }) => id === sessionId)?.title;
  return isDefaultChatTitle(title) || title === "Untitled" ? undefined : title;
}

const firstUserMessageText = (sessionId: string): string =>
  (chatStore.getState()._messagesBySession.get(sessionId) ?? [])
    .map((message) => getUserMessageText(message).trim())
    .find(Boolean) ?? "";

/** Empty if the chat has neither a title nor a message. */
export const planTitleOf = (sessionId: string, tabStore: TabStore): string =>
  realTitleOf(sessionId, tabStore) ?? firstUserMessageText(sessionId).slice(0, 60);

/**
 * Puts the planning chat into a tab group, which its child chats will join. The chat's own title often comes later. Then
 * the group is renamed too, unless the user has renamed it or the returned function was called before.
 */
export function groupPlanTabs(sessionId: string, tabStore: TabStore): () => void {
  const { tabs, createGroup, renameGroup } = tabStore.getState();
  if (tabs.find(({ id }) => id === sessionId)?.groupId) return () => {};
  const title = realTitleOf(sessionId, tabStore);
  const wish = firstUserMessageText(sessionId);
  const name =
    title ??
    (wish
      ? `Plan: ${wish.slice(0, NAME_LENGTH).trim()}${wish.length > NAME_LENGTH ? "…" : ""}`
      : "Plan Execution");
  const groupId = createGroup(name, CALM_COLOR, [sessionId], { autoCollapseOnGrowth: true });
  const stop = tabStore.subscribe(({ tabGroups }) => {
    const late = realTitleOf(sessionId, tabStore);
    if (!late || late === title) return;
    stop();
    if (tabGroups.find(({ id }) => id === groupId)?.name === name) renameGroup(groupId, late);
  });
  return stop;
}

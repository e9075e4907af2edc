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
 * Puts the planning chat into a tab group, which its child chats will join. If the chat has no title yet, the
 * group is renamed as soon as there is one, unless the returned function was called before.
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
  if (title) return () => {};
  const stop = tabStore.subscribe(({ tabGroups }) => {
    const late = realTitleOf(sessionId, tabStore);
    if (!late) return;
    stop();
    if (tabGroups.find(({ id }) => id === groupId)?.name === name) renameGroup(groupId, late);
  });
  return stop;
}

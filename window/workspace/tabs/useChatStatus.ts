import { useErrorSessionIds, useGeneratingSessionIds } from "../../chat";
import { tabIconStatus } from "./tabIconStatus";
import { useTabStatuses } from "./tabStatusStore";
import { useBackgroundAgentSessionIds } from "./useBackgroundAgentSessionIds";

/** Returns the status of any chat, for every place that shows the chat's name. */
export function useChatStatus(
  areTabsCovered?: boolean,
): (chatId: string) => ReturnType<typeof tabIconStatus> {
  const failed = new Set(useErrorSessionIds());
  const atWork = new Set([...useGeneratingSessionIds(), ...useBackgroundAgentSessionIds()]);
  const statuses = useTabStatuses(areTabsCovered);
  return (id) =>
    tabIconStatus({
      isChat: true,
      hasError: failed.has(id),
      isGenerating: atWork.has(id),
      backgroundStatus: statuses.get(id),
    });
}

/** The number of chats that wait for the user or have failed unseen. */
export const useChatsInNeed = (): number =>
  [...useTabStatuses().values()].filter((status) => status !== "done").length;

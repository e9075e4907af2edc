/*
 * Combines the chat and workspace hooks into one lookup function, so that a list can ask for the
 * status of each row without calling hooks in a loop.
 */
import { useErrorSessionIds, useGeneratingSessionIds } from "../../chat";
import { tabIconStatus, useBackgroundAgentSessionIds, useTabStatuses } from "../../workspace";
import type { RowStatus } from "../parts/marks";

export function useChatStatus(): (chatId: string) => RowStatus | undefined {
  const failed = new Set(useErrorSessionIds());
  // Being in either list is enough to count as at work.
  const atWork = new Set([...useGeneratingSessionIds(), ...useBackgroundAgentSessionIds()]);
  const statuses = useTabStatuses();
  return (id) =>
    tabIconStatus({
      isChat: true,
      hasError: failed.has(id),
      isGenerating: atWork.has(id),
      backgroundStatus: statuses.get(id),
    });
}

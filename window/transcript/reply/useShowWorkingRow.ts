/*
 * Decides when a running reply needs a sign that work goes on. Each new list of items restarts a
 * one-second timer, and the list on which it runs out is remembered as quiet.
 */
import { useEffect, useState } from "react";
import type { ResponseContentItem } from "../../../contract";

const QUIET_MS = 1000;

const isActive = (item: ResponseContentItem): boolean => {
  if (item.type === "reasoning_block") return item.content.isStreaming;
  if (item.type === "tool_event")
    return item.content.eventType === "start" || item.content.eventType === "call";
  return item.type === "tool_group" || item.type === "file_edit";
};

/** Whether a running reply has had nothing new for a while, and nothing on screen explains why. */
export function useShowWorkingRow(
  items: readonly ResponseContentItem[],
  isLive: boolean,
  awaitsPermission: boolean,
): boolean {
  const [quietItems, setQuietItems] = useState<readonly ResponseContentItem[]>();
  useEffect(() => {
    if (!isLive || items.length === 0) return;
    const timer = setTimeout(() => setQuietItems(items), QUIET_MS);
    return () => clearTimeout(timer);
  }, [items, isLive]);
  const last = items.at(-1);
  // Comparing by identity hides the row in the same render that brings new items. Callers must
  // therefore keep passing the same array while nothing changes.
  return isLive && quietItems === items && !awaitsPermission && last !== undefined && !isActive(last);
}

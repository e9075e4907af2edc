/*
 * Finds the element of a call by its agent's task id, scrolls to it and marks it for a short time.
 */
import { scrollIntoViewWithRetry } from "../../kit";
import { showRowOfToolCall } from "../messageList/rowRequests";

const HIGHLIGHT = "subagent-locate-highlight";
const HIGHLIGHT_MS = 1200;
/**
 * Weak keys let elements that have left the page be collected along with their entries.
 */
const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>();

/**
 * A card of its own is preferred. Otherwise a group matches if the id is one of those in its list,
 * which is separated by white space.
 */
const findCall = (taskId: string, root: ParentNode): Element | undefined => {
  const all = (testId: string) => [...root.querySelectorAll(`[data-testid="${testId}"]`)];
  return (
    all("subagent-call").find((card) => card.getAttribute("data-task-id") === taskId) ??
    all("subagent-group").find((group) => group.getAttribute("data-task-ids")?.split(/\s+/).includes(taskId))
  );
};

/** Scrolls to the call that started an agent, and highlights it. Returns false if the call isn't shown. */
export function locateSubagentCall(taskId: string | null | undefined, root: ParentNode = document): boolean {
  if (!taskId) return false;
  // The row may not be drawn yet, so the search runs again after the message list has been asked
  // to show it.
  const element = findCall(taskId, root) ?? (showRowOfToolCall(taskId) ? findCall(taskId, root) : undefined);
  if (!element) return false;
  scrollIntoViewWithRetry(element);
  // Locating the same call twice restarts the time, so the earlier timer can't cut the new
  // highlight short.
  clearTimeout(timers.get(element));
  element.classList.add(HIGHLIGHT);
  timers.set(
    element,
    setTimeout(() => element.classList.remove(HIGHLIGHT), HIGHLIGHT_MS),
  );
  return true;
}

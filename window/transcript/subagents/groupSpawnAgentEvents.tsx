import type { ReactElement } from "react";
import type { ResponseContentItem } from "../../../contract";
import { lazyView } from "../../kit";
import type { ModelSize } from "../status/modelColors";
import { collectSubagentCalls, isSpawnAgentEvent } from "./subagentCalls";

const SubagentCallGroup = lazyView(async () => (await import("./SubagentCallGroup")).SubagentCallGroup);
const SubagentCallDisplay = lazyView(async () => (await import("./SubagentCallDisplay")).SubagentCallDisplay);

/**
 * Draws the call at this index if it starts an agent: one card for a single call, or one for several such
 * calls in a row. Returns null if an earlier card shows the call already, and undefined if there is no such
 * call.
 */
export function groupSpawnAgentEvents(
  items: readonly ResponseContentItem[],
  index: number,
  modelType?: ModelSize,
): ReactElement | null | undefined {
  if (!isSpawnAgentEvent(items[index])) return undefined;
  const calls = collectSubagentCalls(items, index);
  if (!calls) return null;
  const [first] = calls;
  return calls.length === 1 ? (
    <SubagentCallDisplay key={`subagent-${first.toolCallId}`} {...first} modelType={modelType} />
  ) : (
    <SubagentCallGroup key={`subagent-group-${first.toolCallId}`} items={calls} modelType={modelType} />
  );
}

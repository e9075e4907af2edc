import { type ReactNode, useMemo } from "react";
import type { AssistantMessageData, ResponseContentItem } from "../../../contract";
import { classifySegmentFolding, isFoldBoundaryTool, toolCallIdOf } from "../../engine";
import { RevealGate } from "../reveal/revealFrontier";
import { groupSpawnAgentEvents } from "../subagents/groupSpawnAgentEvents";
import { computeRunWorkedTimes, groupIntoThinkingRuns, toTimeMs } from "../thinking/thinkingRuns";
import { isEditCall } from "./editCalls";
import { ReplyItem } from "./ReplyItem";
import { useReply } from "./replyContext";
import { ThinkingRun } from "./ThinkingRun";
import { ToolEventView } from "./ToolEventView";

interface ReplyGroupsProps {
  items: readonly ResponseContentItem[];
  processingTime: AssistantMessageData["processingTime"];
  timestamp: Date;
  /** the reply ends with an answer, so the texts before it can be folded */
  isFinished: boolean;
}

/** The parts of a reply in order: texts for the user, and between them the agent's folded work. */
export function ReplyGroups({ items, processingTime = 0, timestamp, isFinished }: ReplyGroupsProps) {
  const { messageId, modelType, isLive } = useReply();
  const groups = useMemo(() => {
    const kinds = classifySegmentFolding(items, { foldInterimOutput: !isLive && isFinished });
    return groupIntoThinkingRuns(kinds, { foldToolOnlyRuns: !isLive && isFinished });
  }, [items, isLive, isFinished]);
  const { perRunWorkedMs } = useMemo(
    () =>
      computeRunWorkedTimes(items, groups, {
        messageTimestampMs: toTimeMs(timestamp) ?? Date.now(),
        turnProcessingTimeMs: processingTime,
        turnSealed: !isLive,
      }),
    [items, groups, timestamp, processingTime, isLive],
  );

  /** Draws a part of the reply once the text before it has been revealed. */
  const renderItem = (index: number): ReactNode => {
    const item = items[index];
    if (isLive && isToldAnew(items, index)) return null;
    const agents = groupSpawnAgentEvents(items, index, modelType);
    if (agents === null) return null;
    return (
      <RevealGate key={`gate-${keyOf(item, messageId, index)}`} index={index}>
        {agents ?? <ReplyItem item={item} index={index} isLast={index === items.length - 1} />}
      </RevealGate>
    );
  };

  const renderOutput = (index: number): ReactNode => {
    const item = items[index];
    if (item.type === "tool_group")
      return item.content.tools.map(({ data }, place) => {
        if (!data) return null;
        const key = toolCallIdOf(data) ?? `tool-group-${index}-${place}`;
        return <ToolEventView key={`tg-${key}`} content={data} callKey={key} modelType={modelType} />;
      });
    if (item.type !== "tool_event" || isFoldBoundaryTool(item.content)) return renderItem(index);
    if (item.content.eventType === "delta") return null;
    const key = toolCallIdOf(item.content) ?? `tool-${index}`;
    return <ToolEventView key={`tool-${key}`} content={item.content} callKey={key} modelType={modelType} />;
  };

  // One flat list, in which a part keeps its key when the work before it is folded at the end. Otherwise the answer would
  // be drawn anew, and a click on it at that moment would be lost.
  return groups.flatMap((group, place) => {
    const { kind, startIndex, indices } = group;
    if (kind === "output") return indices.map(renderOutput);
    return (
      <ThinkingRun
        key={`thinking-run-${startIndex}`}
        group={group}
        items={items}
        workedMs={perRunWorkedMs.get(startIndex) ?? processingTime}
        isLive={isLive && place === groups.length - 1}
        renderItem={renderItem}
      />
    );
  });
}

const keyOf = (item: ResponseContentItem, messageId: string, index: number): string =>
  (item.type === "tool_event" && toolCallIdOf(item.content)) || `${messageId}-${index}`;

/** Whether this part only announces an edit that the next part makes. */
function isToldAnew(items: readonly ResponseContentItem[], index: number): boolean {
  const [item, next] = [items[index], items[index + 1]];
  if (item.type !== "tool_event" || next?.type !== "tool_event") return false;
  if (item.content.eventType !== "start" || next.content.eventType === "start") return false;
  const [id, nextId] = [toolCallIdOf(item.content), toolCallIdOf(next.content)];
  return isEditCall(item.content) && isEditCall(next.content) && (!id || !nextId || id === nextId);
}

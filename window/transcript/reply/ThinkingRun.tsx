/*
 * Collects a group of consecutive parts of a reply into one foldable block. A single pass over the
 * group's indices builds the children in their order and at the same time sums up the thinking
 * time, finds the model and gathers the tool calls. The block then gets these totals along with
 * the children, so it's drawn only after the pass. Two user settings decide whether it starts open
 * and whether it folds at the end.
 */
import type { ReactNode } from "react";
import type { ResponseContentItem, ToolEventContent } from "../../../contract";
import { useAutoCollapseOnFinalOutput, useCollapseThinkingWhileStreaming } from "../../core";
import { toolCallIdOf } from "../../engine";
import { type ModelSize, toModelSize } from "../status/modelColors";
import { ThinkingRunBlock } from "../thinking/ThinkingRunBlock";
import { ThoughtDisplay } from "../thinking/ThoughtDisplay";
import type { ItemGroup } from "../thinking/thinkingRuns";
import { awaitsPermission } from "../tools/toolViewModel";
import { useReply, useReplyPermissions } from "./replyContext";
import { ToolEventView } from "./ToolEventView";

interface ThinkingRunProps {
  group: ItemGroup;
  items: readonly ResponseContentItem[];
  workedMs: number;
  isLive: boolean;
  /** draws a part that is neither a thought nor a tool call */
  renderItem(index: number): ReactNode;
}

interface RunCall {
  key: string;
  content: ToolEventContent;
}

/** A part of the agent's work: its thoughts, its tool calls and the short texts between them. */
export function ThinkingRun({ group, items, workedMs, isLive, renderItem }: ThinkingRunProps) {
  const { chatId, messageId, modelType: messageModel } = useReply();
  const permissions = useReplyPermissions();
  const staysFolded = useCollapseThinkingWhileStreaming();
  const foldsAtEnd = useAutoCollapseOnFinalOutput();
  const { startIndex, indices } = group;

  let totalTime = 0;
  // Set by the first thought that names its model. A call before that thought is drawn with the
  // message's model, a call after it with the thought's, and the block as a whole with the
  // thought's.
  let modelType: ModelSize | undefined;
  const seen = new Set<string>();
  const calls: RunCall[] = [];
  const children: ReactNode[] = [];

  const addCall = (content: ToolEventContent, key: string) => {
    // The first event of a call is shown, and later ones with the same key are dropped, so a call
    // is counted once. Deltas return before the key is noted; otherwise they would keep out the
    // real event.
    if (content.eventType === "delta" || seen.has(key)) return;
    seen.add(key);
    // Kept besides the children because the block needs the number of calls and has to check them
    // for pending permissions.
    calls.push({ key, content });
    children.push(
      <ToolEventView key={key} content={content} callKey={key} modelType={modelType ?? messageModel} />,
    );
  };

  for (const index of indices) {
    const item = items[index];
    if (item.type === "reasoning_block") {
      const { reasoningTime = 0, reasoningText = [], modelType: thoughtBy } = item.content;
      // Blocks of 1200 and 800 give 2000, and one without a time adds 0. The time counts even if
      // none of the block's entries are shown.
      totalTime += reasoningTime;
      if (thoughtBy) modelType ??= toModelSize(thoughtBy);
      // An entry with only a header is shown, one with neither a header nor visible text is
      // skipped.
      for (const [entry, { body = "", header }] of reasoningText.entries())
        if (body.trim() || header)
          children.push(
            <ThoughtDisplay key={`trun-${startIndex}-${index}-${entry}`} text={body} header={header} />,
          );
    } else if (item.type === "tool_event") {
      addCall(item.content, toolCallIdOf(item.content) ?? `tool-${index}`);
    } else if (item.type === "tool_group") {
      for (const [place, { data }] of item.content.tools.entries())
        if (data) addCall(data, toolCallIdOf(data) ?? `${startIndex}-tg-${place}`);
    } else children.push(renderItem(index));
  }

  // If thoughts stay folded, the block starts closed and has nothing to collapse. Otherwise it
  // starts open while live, and a finished one starts open only if folding at the end is off.
  return (
    <ThinkingRunBlock
      sessionId={chatId}
      messageId={messageId}
      modelType={modelType ?? messageModel}
      totalTime={totalTime}
      workedMs={workedMs}
      toolCount={calls.length}
      isLive={isLive}
      defaultExpanded={!staysFolded && (isLive || !foldsAtEnd)}
      collapseOnSeal={!staysFolded && foldsAtEnd}
      hasPendingPermission={calls.some(({ key, content }) =>
        awaitsPermission(content.payload ?? {}, content.eventType, key, permissions),
      )}
      isEmpty={children.length === 0}
    >
      {children}
    </ThinkingRunBlock>
  );
}

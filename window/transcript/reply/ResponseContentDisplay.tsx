/*
 * Prepares a reply's data and hands it to the components that draw it. Reply turns the raw content
 * into display items and provides the reply's details, permissions and definitions as contexts, so
 * the parts deep inside don't need them as props. ReplyFileEdits encloses both the groups and the
 * working row, while the reveal frontier encloses only the groups. The working row exists just for
 * the latest reply and shows that the agent is still busy.
 */
import { useMemo } from "react";
import type { AssistantMessageData, ResponseContentItem } from "../../../contract";
import { useChatStore } from "../../chat";
import { classifySegmentFolding, toolCallIdOf } from "../../engine";
import { useChatField } from "../chatContext/chatSelectors";
import { usePermissionRequests } from "../permissions/usePermissionRequests";
import { RevealFrontierProvider } from "../reveal/revealFrontier";
import { toModelSize } from "../status/modelColors";
import { groupIntoThinkingRuns } from "../thinking/thinkingRuns";
import { toDisplayItems } from "./displayItems";
import { GeneratingRow } from "./GeneratingRow";
import { ReplyFileEdits } from "./ReplyFileEdits";
import { ReplyGroups } from "./ReplyGroups";
import styles from "./ResponseContentDisplay.module.css";
import {
  ReplyContext,
  ReplyDefinitionsContext,
  ReplyPermissionsContext,
  useReply,
  useReplyPermissions,
} from "./replyContext";
import { useReplyDefinitions } from "./useReplyDefinitions";
import { useShowWorkingRow } from "./useShowWorkingRow";

interface ResponseContentDisplayProps {
  sessionId: string;
  messageId: string;
}

export function ResponseContentDisplay({ sessionId, messageId }: ResponseContentDisplayProps) {
  const message = useChatStore((state) => state.getMessage(sessionId, messageId));
  // The message may be missing from the store, and messages of the user aren't drawn here. Only
  // after this check is messageData treated as that of an assistant.
  if (!message || message.isUser) return null;
  return (
    <Reply
      chatId={sessionId}
      messageId={messageId}
      data={message.messageData as AssistantMessageData}
      timestamp={message.timestamp}
    />
  );
}

interface ReplyProps {
  chatId: string;
  messageId: string;
  data: AssistantMessageData;
  timestamp: Date;
}

/**
 * Shared so that a reply without content keeps the same array, and the memo of the items isn't
 * computed anew at each drawing.
 */
const NO_ITEMS: AssistantMessageData["responseContent"] = [];

function Reply({ chatId, messageId, data, timestamp }: ReplyProps) {
  const { responseContent = NO_ITEMS, reasoningData, processingTime } = data;
  const isGenerating = useChatField(chatId, "isGenerating");
  const isLatest = useChatStore((state) => state.isMessageLatest(chatId, messageId));
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  // The chat's flag alone isn't enough: while a new reply is generated, the older ones in the same
  // chat must not count as live.
  const isLive = isGenerating && isLatest;
  // A known stop reason decides alone: "response_finish" counts as finished unless the reply is a
  // continuation, and any other reason doesn't. Without a stop reason, the reply is finished as
  // soon as it isn't streaming.
  const isFinished = data.stopReason
    ? data.stopReason === "response_finish" && !data.isContinuation
    : !data.isStreaming;
  const modelType = toModelSize(data.modelType);
  // This is a context value, so a new object would redraw each part that calls useReply. It may
  // only change along with one of its fields, not with each piece of streamed content.
  const details = useMemo(
    () => ({ chatId, messageId, modelType, isLive, isLatest, projectPath }),
    [chatId, messageId, modelType, isLive, isLatest, projectPath],
  );
  const permissions = usePermissionRequests({ sessionId: chatId, messageId, responseContent });
  // Used for the groups, the file edits and the working row alike. Their indices refer to this
  // list and not to responseContent.
  const items = useMemo(
    () => toDisplayItems({ responseContent, reasoningData }, isLive),
    [responseContent, reasoningData, isLive],
  );
  const definitions = useReplyDefinitions(items, isLive);

  return (
    <ReplyContext value={details}>
      <ReplyPermissionsContext value={permissions}>
        <div
          className={styles.reply}
          data-component="ResponseContentDisplay"
          data-session-id={chatId}
          data-message-id={messageId}
        >
          <ReplyFileEdits items={items}>
            <RevealFrontierProvider>
              <ReplyDefinitionsContext value={definitions}>
                <ReplyGroups
                  items={items}
                  isFinished={isFinished}
                  processingTime={processingTime}
                  timestamp={timestamp}
                />
              </ReplyDefinitionsContext>
            </RevealFrontierProvider>
            {isLatest && <WorkingRow items={items} />}
          </ReplyFileEdits>
        </div>
      </ReplyPermissionsContext>
    </ReplyContext>
  );
}

function WorkingRow({ items }: { items: readonly ResponseContentItem[] }) {
  const { isLive } = useReply();
  const { respondedPermissions } = useReplyPermissions();
  // One unanswered call is enough. Only events of type "call" are considered, and only if their
  // payload says that permission is required.
  const awaitsPermission = items.some((item) => {
    if (item.type !== "tool_event" || item.content.eventType !== "call") return false;
    return (
      item.content.payload?.permissionRequired && !respondedPermissions.has(toolCallIdOf(item.content) ?? "")
    );
  });
  const isWorking = useShowWorkingRow(items, isLive, awaitsPermission);
  // GeneratingRow may appear even if isWorking is false, since it also reports compacting and
  // waiting.
  return <GeneratingRow isWorking={isWorking} isThinkingShown={isLive && endsInThoughts(items)} />;
}

/** Whether the reply ends with thoughts, whose row already says that the agent is thinking. */
function endsInThoughts(items: readonly ResponseContentItem[]): boolean {
  // Grouped without the folding options that ReplyGroups passes for a finished reply, because the
  // result only matters while the reply is live. An empty reply has no last group, which gives
  // false.
  const last = groupIntoThinkingRuns(classifySegmentFolding(items)).at(-1);
  // The kind alone doesn't prove that there are thoughts, so the run must contain at least one
  // reasoning block.
  return last?.kind === "thinking" && last.indices.some((index) => items[index].type === "reasoning_block");
}

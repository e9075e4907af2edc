import { getUsableInputWindow } from "../../../catalogue";
import { chatStore } from "../../../chat";
import { collectToolCallsOfMessage, isFileWriteToolName, tailFloorBudget } from "../../../context";
import { getLiveDispatchPreset } from "../livePreset";
import type { TurnCall } from "../turnCall";

/** The newest results stay, or the model would have to ask for them again at once. */
export const tailFloorOf = (call: TurnCall) =>
  tailFloorBudget(getUsableInputWindow(getLiveDispatchPreset(call)));

const evictOfReply = (call: TurnCall, choice: { fraction: number } | { anchorOrdinal: number }) =>
  chatStore
    .getState()
    .evictOldestToolResults(call.chatId, call.replyId, { ...choice, tailFloor: tailFloorOf(call) });

export async function evictOldestFraction(call: TurnCall, fraction: number): Promise<boolean> {
  return (await evictOfReply(call, { fraction })).count > 0;
}

export const writesOfTurn = ({ replyData }: TurnCall) =>
  replyData
    ? collectToolCallsOfMessage(replyData).filter(({ toolName }) => isFileWriteToolName(toolName))
    : [];

/** What was read before a file was written has served its purpose, and so have the results of earlier turns. */
export async function evictBeforeLastWrite(call: TurnCall): Promise<boolean> {
  const { evictAllPriorCompletedToolResults } = chatStore.getState();
  const earlier = await evictAllPriorCompletedToolResults(call.chatId, call.replyId);
  const lastWrite = writesOfTurn(call).at(-1);
  const own = lastWrite ? await evictOfReply(call, { anchorOrdinal: lastWrite.ordinal }) : undefined;
  return earlier.evicted + (own?.count ?? 0) > 0;
}

/** The share of the reply's tool results that can still be evicted; 1 when it has none at all. */
export async function evictableShare(call: TurnCall): Promise<number> {
  const { totalEligible, previouslyEvicted } = await evictOfReply(call, { fraction: 0 });
  const all = totalEligible + previouslyEvicted;
  return all > 0 ? totalEligible / all : 1;
}

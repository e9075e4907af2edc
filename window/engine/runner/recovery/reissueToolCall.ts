import { ANSWER_MISSING, type ResponseContentItem } from "../../../../contract";
import { hasUnmatchedToolCall, segmentText, trailingSegmentsText } from "../../../context";
import { LogCategory, logger } from "../../../core";
import { failureText } from "../../stream/readFailure";
import type { TurnCall } from "../turnCall";
import { continueReply } from "./continueReply";

/** Models that write a tool call as text end their turn with it, and nothing has run. */

const TEXT = new Set(["raw_text"]);
const TEXT_AND_THOUGHTS = new Set(["raw_text", "reasoning_block"]);

export async function reissueTextualToolCall(call: TurnCall): Promise<void> {
  await call.processor.flushPartial();
  const text = trailingSegmentsText(call.segments, TEXT).trimEnd().toLowerCase();
  if (!text.endsWith("</tool_call>") || hasUnmatchedToolCall(call.segments)) return;
  await continueReply(call, {
    reason: "Textual tool call at end of completion",
    message:
      "Your last message ended with a textual <tool_call> block that could not be executed. Re-issue it using the native tool-calling mechanism.",
  });
}

const MINIMAX_MARKER = "]<]minimax[>[";
const MINIMAX_TRAILING_MARKER_PATTERN =
  /\]<\]minimax\[>\[(?:\s*<\/(?:invoke|tool_call|minimax:tool_call)>)*[\s.]*$/;
const MOST_CORRECTIONS = 3;
const SWITCH = "VANTRE_DISABLE_MINIMAX_AUTOCONTINUE";

/** MiniMax models sometimes put a corrupted token where the tool call should end. */
export async function reissueCorruptedToolCall(call: TurnCall): Promise<void> {
  for (let corrections = 0; ; corrections++) {
    await call.processor.flushPartial();
    const { segments } = call;
    if (!endsCorrupted(segments)) {
      if (segments.some((segment) => segmentText(segment).includes(MINIMAX_MARKER)))
        call.log("MiniMax corrupted tool-call token present mid-response — turn completed normally");
      return;
    }
    // The corrupted token is cut off, since it means nothing to the user or the model.
    await call.processor.cutEnd(MINIMAX_TRAILING_MARKER_PATTERN);
    const isHopeless = corrections === MOST_CORRECTIONS;
    if (isHopeless || (await isSwitchedOff())) {
      const reason = isHopeless ? `still present after ${corrections} continuations` : `left by ${SWITCH}`;
      call.log(`MiniMax corrupted tool-call token ${reason}`);
      // The call that the model was about to make hasn't run, so the turn has failed.
      return call.fail(new Error(ANSWER_MISSING));
    }
    const attempt = await continueReply(call, {
      reason: `MiniMax corrupted tool-call token (${corrections + 1}/${MOST_CORRECTIONS})`,
      message:
        "Your last message ended mid-tool-call: a corrupted token replaced the closing tag, so nothing was executed. Re-issue that tool call using the native tool-calling mechanism.",
    });
    if (!attempt) return;
  }
}

const endsCorrupted = (segments: ResponseContentItem[]): boolean =>
  MINIMAX_TRAILING_MARKER_PATTERN.test(trailingSegmentsText(segments, TEXT_AND_THOUGHTS)) &&
  !hasUnmatchedToolCall(segments);

async function isSwitchedOff(): Promise<boolean> {
  try {
    const value = await window.hostAPI.getEnvVar(SWITCH);
    return ["1", "true"].includes(value?.trim().toLowerCase() ?? "");
  } catch (error) {
    logger.debug(LogCategory.CHAT, `Could not read ${SWITCH}: {}`, failureText(error, "unknown"));
    return false;
  }
}

import type { ProviderMessage } from "../../../../contract";
import { getLiveDispatchPreset } from "../livePreset";
import { sendRequest } from "../sendRequest";
import type { TurnCall } from "../turnCall";
import { buildTurnHistory } from "../turnHistory";
import { tailFloorOf } from "./evictToolResults";

const USUAL_COMPLETION = 32_000;

const SILENT_EOS_CORRECTIVE =
  "Your last message ended without a tool call — so nothing ran. If you still have work to do, issue the next tool call now using the native tool-calling mechanism; do not describe it in prose. If your last message was your final answer or a question for the user, call the EndTurn tool instead — do not re-run a tool call to confirm it.";

/** Sends the chat again as it is now, and takes the outcome as the turn's. False when it is no shorter. */
export async function retryShortened(call: TurnCall, stripToolResults: boolean): Promise<boolean> {
  const history = await buildTurnHistory(call, {
    stripToolResults,
    activeTailFloor: tailFloorOf(call),
  });
  const messages = [...call.systemMessages, ...history];
  if (call.hasToolCalls && endsInProse(history))
    messages.push({ role: "user", content: SILENT_EOS_CORRECTIVE });
  const preset = getLiveDispatchPreset(call);
  // A prompt of exactly this size was just refused, so sending it again is no use.
  const size = `${JSON.stringify(messages).length} ${preset.max_tokens}`;
  if (size === call.refusedSize) return false;
  call.processor.goOn();
  const attempt = await sendRequest(
    call,
    { ...preset, max_completion_tokens: preset.max_completion_tokens ?? USUAL_COMPLETION },
    messages,
  );
  if (!attempt) return true;
  call.refusedSize = attempt.failure && !attempt.hasActed ? size : undefined;
  call.result = attempt.result ?? call.result;
  call.failure = undefined;
  if (attempt.failure) call.fail(attempt.failure.error);
  return true;
}

/** Whether the prompt ends with the model's own words. A model tends to take those for the end of its work. */
function endsInProse(history: readonly ProviderMessage[]): boolean {
  const last = history.at(-1);
  if (last?.role !== "assistant") return false;
  if (typeof last.content === "string") return last.content.trim() !== "";
  return (
    last.content.some((block) => block.type === "text" && block.text.trim() !== "") &&
    !last.content.some(({ type }) => type === "tool_use")
  );
}

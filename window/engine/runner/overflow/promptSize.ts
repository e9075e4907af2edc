import { getLastRoundPromptTokens, getUsableInputWindow } from "../../../catalogue";
import {
  estimatePromptTokensCalibrated,
  getCalibratedTokenRatio,
  recordTokenRatioSample,
} from "../../../context";
import { getLiveDispatchPreset } from "../livePreset";
import type { TurnCall } from "../turnCall";

/** what the tools' descriptions take */
const TOOL_SCHEMA_TOKENS = 9000;

/** as the provider counted it last, or 0 */
export const serverPromptOf = ({ result }: TurnCall): number =>
  result ? getLastRoundPromptTokens(result) : 0;

/** By how much the last prompt was too long, where that is known. */
export function overageOf(call: TurnCall): number {
  const usable = getUsableInputWindow(getLiveDispatchPreset(call));
  const prompt = serverPromptOf(call);
  return usable > 0 && prompt > 0 ? prompt - usable : 0;
}

const estimate = (call: TurnCall, applyCalibration: boolean): Promise<number | null> =>
  estimatePromptTokensCalibrated(call.chatId, call.config.projectDir, {
    stripToolResults: false,
    activeAssistantMessageId: call.replyId,
    systemMessages: call.systemMessages,
    toolSchemaTokens: TOOL_SCHEMA_TOKENS,
    applyCalibration,
  });

/** Estimates the prompt, and learns from the provider's count how far estimates are off. */
export async function measurePrompt(call: TurnCall): Promise<number | null> {
  const raw = await estimate(call, false);
  if (raw === null) return null;
  const counted = serverPromptOf(call);
  if (counted > 0 && raw > 0) recordTokenRatioSample(counted, raw);
  return Math.ceil(raw * getCalibratedTokenRatio());
}

export const estimatePrompt = (call: TurnCall): Promise<number | null> => estimate(call, true);

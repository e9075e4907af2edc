/*
 * Sends one request to a model and yields the answer part by part. The model's stream is read into
 * parts, and thoughts left in its text are split off before the caller gets them.
 */
import type { LanguageModelV3CallOptions } from "@ai-sdk/provider";
import type { ModelPreset } from "../../contract";
import { callFailure } from "./callFailure";
import { languageModel } from "./languageModel";
import type { ModelPart } from "./modelCall";
import { type AnswerSource, readAnswer } from "./readAnswer";
import type { Route } from "./route";
import { withThoughtsApart } from "./withThoughtsApart";

/** One request to a provider, as plain data that can be sent to a worker thread. */
export interface WireRequest extends Omit<AnswerSource, "apiKey"> {
  route: Route;
  preset: ModelPreset;
  includeUsage: boolean;
  /**
   * The signal is kept out of the plain data. It comes as its own argument and joins the options
   * at the call.
   */
  options: Omit<LanguageModelV3CallOptions, "abortSignal">;
}

export async function* streamAnswer(
  { route, preset, includeUsage, options, ...source }: WireRequest,
  abortSignal: AbortSignal,
): AsyncGenerator<ModelPart> {
  try {
    const model = await languageModel(route, preset, includeUsage);
    const { stream } = await model.doStream({ ...options, abortSignal });
    yield* withThoughtsApart(readAnswer(stream, { ...source, apiKey: preset.apiKey }));
  } catch (error) {
    // Because `yield*` runs inside the `try`, a stream that breaks halfway ends here too.
    throw callFailure(error, preset.apiKey);
  }
}

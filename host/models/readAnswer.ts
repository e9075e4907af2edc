import {
  InvalidResponseDataError,
  type LanguageModelV3StreamPart,
  type SharedV3ProviderMetadata,
} from "@ai-sdk/provider";
import { ANSWER_UNREADABLE, isRecord } from "../../contract";
import { brokenAnswer } from "./callFailure";
import { ModelCallError, type ModelPart } from "./modelCall";
import { StateCollector } from "./prompt/providerState";
import { newWireId } from "./prompt/wireId";
import { readUsage } from "./readUsage";

export interface AnswerSource {
  /** identifies the model; only the same model gets the answer's signed reasoning back */
  stateOwner: string;
  /** maps each tool's name in the request to its real name */
  toolNames: Map<string, string>;
  apiKey?: string;
}

/** Reads the parts of a streaming answer. Tool calls get new ids, since providers may use an id twice. */
export async function* readAnswer(
  stream: ReadableStream<LanguageModelV3StreamPart>,
  { stateOwner, toolNames, apiKey }: AnswerSource,
): AsyncGenerator<ModelPart> {
  const collector = new StateCollector(stateOwner);
  const nameOf = (name: string) => toolNames.get(name) ?? name;
  /**
   * The new ids of the unfinished calls, in the order in which the calls began. The key is the provider's id for the
   * call.
   */
  const openCalls = new Map<string, string[]>();
  let hasBegun = false;
  let hasAnyPart = false;
  /** the error as the server sent it, since the AI SDK keeps only the fields that it knows */
  let rawError: unknown;

  for await (const part of stream as AsyncIterable<LanguageModelV3StreamPart>) {
    hasAnyPart ||= !/^(stream-start|finish|error)$/.test(part.type);
    hasBegun ||= /^(text|reasoning|tool-input)-start$/.test(part.type);
    switch (part.type) {
      case "raw":
        collector.chunk(part.rawValue);
        rawError = isRecord(part.rawValue) ? part.rawValue.error : undefined;
        break;
      case "text-start":
      case "text-end":
        collector.say(part);
        break;
      case "text-delta":
        collector.say(part);
        if (part.delta) yield { type: "text", text: part.delta };
        break;
      case "reasoning-start":
      case "reasoning-delta":
      case "reasoning-end":
        collector.think(part);
        if (part.type === "reasoning-delta" && part.delta) yield { type: "reasoning", text: part.delta };
        break;
      case "tool-input-start": {
        const id = newWireId();
        openCalls.set(part.id, [...(openCalls.get(part.id) ?? []), id]);
        yield { type: "tool-start", id, name: nameOf(part.toolName) };
        break;
      }
      case "tool-input-delta": {
        const id = openCalls.get(part.id)?.at(-1);
        if (id) yield { type: "tool-arguments", id, text: part.delta };
        break;
      }
      case "tool-call": {
        const id = openCalls.get(part.toolCallId)?.shift() ?? newWireId();
        collector.call(id, part.providerMetadata);
        yield { type: "tool-call", id, name: nameOf(part.toolName), input: readInput(part.input) };
        break;
      }
      case "error":
        if (rawError === undefined && isMissingEnd(part.error)) throw brokenOff(hasAnyPart);
        throw brokenAnswer(rawError ?? part.error, hasBegun, apiKey);
      case "finish": {
        const { unified, raw } = part.finishReason;
        if (unified === "other" && raw === undefined) throw brokenOff(hasAnyPart);
        yield {
          type: "finish",
          reason: unified === "other" || unified === "error" ? (raw ?? unified) : unified,
          usage: readUsage(part.usage),
          explanation: explanationIn(part.providerMetadata),
          providerState: collector.state,
        };
        return;
      }
    }
  }
  throw brokenOff(hasAnyPart);
}

function explanationIn({ anthropic, google }: SharedV3ProviderMetadata = {}): string | undefined {
  const details = [anthropic?.stopDetails, google?.promptFeedback].find(isRecord) as
    | Record<string, unknown>
    | undefined;
  return [details?.explanation, details?.category, details?.blockReason, google?.finishMessage].find(
    (words): words is string => typeof words === "string" && words !== "",
  );
}

/** The error for an answer that has no end, though the connection was closed normally. */
const brokenOff = (hasAnyPart: boolean) =>
  hasAnyPart
    ? new ModelCallError("premature close: the provider stopped before the end of its answer", {
        connectionLost: true,
      })
    : new ModelCallError(ANSWER_UNREADABLE, { passing: "silent" });

/** Whether the error comes from the AI SDK itself, because the answer's end is missing. */
const isMissingEnd = (error: unknown): boolean =>
  InvalidResponseDataError.isInstance(error) && error.data === undefined;

function readInput(text: string): Record<string, unknown> | null {
  if (!text.trim()) return {};
  try {
    const input = JSON.parse(text);
    return input && typeof input === "object" && !Array.isArray(input) ? input : null;
  } catch {
    return null;
  }
}

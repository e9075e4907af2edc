/*
 * Holds what the wire forms share: the contract that each protocol fulfils, the collector of
 * problems, and small readers for content that may be a string, a list of parts or missing. A
 * form's `check` passes raw values to `Problems` together with a place name, and finally its own
 * `read` result to `conversation`, which thus judges one message shape for all protocols. Problems
 * are gathered, not thrown, so one request can yield several.
 */
import type { SeenMessage, SeenRequest, Stop, Usage } from "../script";
import type { Vendor } from "../vendors";

// biome-ignore lint/suspicious/noExplicitAny: bodies from outside, read field by field
export type Json = any;

/** One provider's protocol: how it reads a request, what it refuses, and how it streams an answer. */
export interface WireForm {
  protocol: SeenRequest["protocol"];
  fits(path: string): boolean;
  key(headers: Record<string, string>): string;
  /**
   * The path matters where the protocol names the model there, as Google's does; the other forms
   * take it from the body.
   */
  read(body: Json, path: string): Pick<SeenRequest, "model" | "system" | "messages" | "tools">;
  /** notes everything that the real provider would refuse */
  check(body: Json, problems: Problems, headers: Record<string, string>, vendor: Vendor): void;
  refusal(status: number, message: string, type?: string, code?: string): Json;
  answer(send: Send, model: string, vendor: Vendor, willCall: boolean): AnswerWriter;
}

/** Sends one server-sent event. */
type Send = (data: Json, event?: string) => void;

export interface AnswerWriter {
  start(usage: Usage): void;
  text(piece: string): void;
  reasoning(piece: string): void;
  call(id: string, name: string, argumentPieces: string[]): void;
  error(message: string, type?: string): void;
  /**
   * An undefined `stop` leaves the reason to the writer, which may choose it by whether the answer
   * made calls.
   */
  end(stop: Stop | undefined, usage: Usage, explanation?: string): void;
}

export class Problems {
  readonly list: string[] = [];

  add(problem: string): void {
    this.list.push(problem);
  }

  /** Real providers refuse fields that they don't know. */
  fields(where: string, value: Json, allowed: string): void {
    const known = allowed.split(" ");
    for (const field of Object.keys(value ?? {}))
      if (!known.includes(field)) this.add(`${where}.${field}: Extra inputs are not permitted`);
  }

  /** Half of a surrogate pair is no JSON to most. Whole pairs come unescaped. */
  letters(body: string): void {
    if (body.includes("\\ud") && /(?<!\\)(\\\\)*\\ud[89a-f]/.test(body))
      this.add("The request body is not valid JSON: no low surrogate in string");
  }

  text(where: string, text: unknown): void {
    if (typeof text !== "string" || !text.trim()) this.add(`${where}: text must be non-empty`);
  }

  id(where: string, id: unknown, pattern = /^[a-zA-Z0-9_-]{1,64}$/): void {
    if (typeof id !== "string" || !pattern.test(id)) this.add(`${where}: id should match ${pattern}`);
  }

  toolName(where: string, name: unknown): void {
    if (typeof name !== "string" || !/^[a-zA-Z_][a-zA-Z0-9_-]{0,63}$/.test(name))
      this.add(`${where}: invalid tool name`);
  }

  image(where: string, mediaType: string, data: string): void {
    // Judges by the leading bytes, so a PNG declared as image/jpeg is noted.
    const kind = imageKind(data);
    if (kind !== mediaType)
      this.add(`${where}: the image is ${kind ?? "of an unknown type"}, not ${mediaType}`);
  }

  /** Turns alternate, and every call is answered once, right after it. */
  conversation(messages: SeenMessage[], { alternating = true } = {}): void {
    if (messages[0]?.role !== "user") this.add("messages: the first message must use the user role");
    if (messages.at(-1)?.role !== "user") this.add("messages: the last message must use the user role");
    // Kept over the whole conversation, so reusing an id from a much earlier turn is noted too.
    const seen = new Set<string>();
    messages.forEach((message, index) => {
      const before = messages[index - 1];
      if (alternating && before?.role === message.role)
        this.add(`messages.${index}: roles must alternate between user and assistant`);
      for (const { id } of message.calls) {
        if (seen.has(id)) this.add(`messages.${index}: tool call ids must be unique (${id})`);
        seen.add(id);
      }
      // Looks at the directly preceding message alone, so a late result counts as unexpected and
      // its call as unanswered. For calls a and b with results a and a, both are noted: a has two
      // results and b has none.
      const asked = before?.calls.map((call) => call.id) ?? [];
      const answered = message.results.map((result) => result.id);
      for (const id of asked)
        if (answered.filter((other) => other === id).length !== 1)
          this.add(`messages.${index}: tool call ${id} needs exactly one result right after it`);
      for (const id of answered)
        if (!asked.includes(id)) this.add(`messages.${index}: unexpected result for tool call ${id}`);
    });
    // The loop checks calls when it reaches the next message, which the last one doesn't have.
    const last = messages.at(-1);
    if (last?.calls.length) this.add("messages: tool calls without results at the end");
  }
}

const imageKind = (base64: string): string | undefined => {
  // 24 base64 characters give 18 bytes, enough for the furthest mark, at bytes 8 to 11. Shorter
  // data simply matches nothing.
  const head = Buffer.from(base64.slice(0, 24), "base64");
  if (head.subarray(1, 4).toString("latin1") === "PNG") return "image/png";
  if (head[0] === 0xff && head[1] === 0xd8) return "image/jpeg";
  if (head.subarray(0, 3).toString("latin1") === "GIF") return "image/gif";
  if (head.subarray(8, 12).toString("latin1") === "WEBP") return "image/webp";
  return undefined;
};

export const dataUrl = (url: unknown): { mediaType: string; data: string } => {
  // Anything that isn't a base64 data URL yields two empty strings, which `Problems.image` then
  // reports as an unknown type.
  const [, mediaType = "", data = ""] = /^data:([^;]+);base64,(.*)$/s.exec(String(url)) ?? [];
  return { mediaType, data };
};

export const emptyMessage = (role: SeenMessage["role"]): SeenMessage => ({
  role,
  text: "",
  texts: [],
  reasoning: "",
  calls: [],
  results: [],
  media: [],
});

/**
 * Parts without text add nothing, and a lone object is shown as its JSON.
 */
export const asText = (content: unknown): string =>
  typeof content === "string"
    ? content
    : Array.isArray(content)
      ? content.map((part: Json) => part?.text ?? "").join("")
      : JSON.stringify(content ?? "");

/**
 * The empty list vanishes in `flatMap`, so parts without text are dropped while an empty text is
 * kept.
 */
export const textsIn = (content: unknown): string[] =>
  typeof content === "string"
    ? [content]
    : Array.isArray(content)
      ? content.flatMap((part: Json) => part?.text ?? [])
      : [];

export const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    // Returned as it came, so that callers can tell broken JSON by its type.
    return text;
  }
};

/**
 * Shared by all prefixes and answers in this module, so ids differ even between answers. Written
 * in base 36 and padded to eight characters, the tenth ends in "0000000a".
 */
let counter = 0;
/** New for each call, in the form `prefix` plus a number. */
export const freshId = (prefix: string): string => `${prefix}${(++counter).toString(36).padStart(8, "0")}`;

/*
 * Turns a script into a stream of server-sent events. The parts are played in order, and the
 * protocol's own answer object words each of them. The head goes out with the first content, not
 * before, so a script can still refuse with another status or delay the head. What was played is
 * collected for the caller, which remembers the answer only if `isWhole` is true.
 */
import type { ServerResponse } from "node:http";
import { setTimeout as wait } from "node:timers/promises";
import type { Part, SeenRequest, Stop, Usage } from "./script";
import type { Vendor } from "./vendors";
import { freshId, type WireForm } from "./wire/form";

const now = () => performance.timeOrigin + performance.now();

export interface Played {
  /** the answer has reached its end */
  isWhole: boolean;
  text: string;
  calls: { id: string; name: string; input: unknown }[];
  reasoning: string;
}

/** Streams a script as the answer to a request, in the request's own protocol. */
export async function play(
  parts: Part[],
  request: SeenRequest,
  form: WireForm,
  response: ServerResponse,
  pace: number,
  vendor: Vendor,
): Promise<Played> {
  const played: Played = { isWhole: false, text: "", calls: [], reasoning: "" };
  const usage = totalUsage(parts, request);
  // The cap also holds for a number that the script set, which is merged by now. With a
  // silentWindow of 4096, 10,000 tokens are reported as 4096.
  usage.input = Math.min(usage.input, vendor.silentWindow ?? usage.input);
  let stop: Stop | undefined;
  let explanation: string | undefined;
  const answer = form.answer(
    (data, event) => {
      const text = typeof data === "string" ? data : JSON.stringify(data);
      response.write(`${event ? `event: ${event}\n` : ""}data: ${text}\n\n`);
    },
    request.model,
    vendor,
    parts.some((part) => typeof part === "object" && "call" in part),
  );

  // Each part with content calls this, and so does the end, so even an empty script gets a start.
  // Only the first call does anything.
  const begin = () => {
    if (response.headersSent) return;
    response.writeHead(200, { "content-type": "text/event-stream", "cache-control": "no-cache" });
    answer.start(usage);
  };
  const stream = async (pieces: string[], write: (piece: string) => void) => {
    begin();
    for (const piece of pieces) {
      request.firstPartAt ??= now();
      write(piece);
      if (pace) await wait(pace);
    }
  };

  for (const part of parts) {
    // The client has gone; the rest of the script is dropped and the answer doesn't count as
    // whole.
    if (response.destroyed) return played;
    if (typeof part === "string") {
      played.text += part;
      await stream(words(part), answer.text);
    } else if ("reasoning" in part) {
      played.reasoning += part.reasoning;
      await stream(words(part.reasoning), answer.reasoning);
    } else if ("call" in part) {
      begin();
      request.firstPartAt ??= now();
      const input = typeof part.input === "string" ? part.input : JSON.stringify(part.input ?? {});
      const id = part.id ?? freshId("call_");
      played.calls.push({ id, name: part.call, input: part.input ?? {} });
      // Arguments go out in pieces, as real ones do: 450 characters make 200, 200 and 50.
      answer.call(id, part.call, input.match(/.{1,200}/gs) ?? []);
    } else if ("pause" in part) await wait(part.pause);
    else if ("until" in part) await part.until;
    else if ("stop" in part) ({ stop, explanation } = part);
    else if ("errorEvent" in part) {
      begin();
      answer.error(part.errorEvent, part.type);
      response.end();
      return played;
    } else if ("breakOff" in part) {
      // what was written reaches the client first
      await wait(10);
      response.socket?.destroy();
      return played;
    } else if ("silence" in part) {
      // The loop stays here until the connection closes, by the client or by the provider's
      // `stop`.
      await new Promise((resolve) => response.once("close", resolve));
      return played;
    } else if ("refuse" in part) {
      const { refuse, message = "Refused by the script", type, code, headers, more } = part;
      // This has to come before any text, reasoning or call: writeHead throws once the head is
      // sent.
      response.writeHead(refuse, { "content-type": "application/json", ...headers });
      const refusal = form.refusal(refuse, message, type, code);
      response.end(JSON.stringify({ ...refusal, error: { ...refusal.error, ...more } }));
      return played;
    }
  }
  begin();
  answer.end(stop, usage, explanation);
  response.end();
  request.answeredAt = now();
  return { ...played, isWhole: true };
}

/** About four characters a token. */
export const promptTokens = ({ body }: SeenRequest): number => Math.ceil(JSON.stringify(body).length / 4);

/**
 * Each piece keeps the blanks around it, so that the pieces joined give the text again: "Hi
 * there\n" becomes "Hi " and "there\n". Blanks alone are one piece, an empty text none.
 */
const words = (text: string): string[] => text.match(/\s*\S+\s*/g) ?? (text ? [text] : []);

function totalUsage(parts: Part[], request: SeenRequest): Usage {
  const said = parts.map((part) =>
    typeof part === "string"
      ? part
      : "reasoning" in part
        ? part.reasoning
        : "call" in part
          ? JSON.stringify(part)
          : "",
  );
  const usage: Usage = {
    input: promptTokens(request),
    output: Math.ceil(said.join("").length / 4) || 1,
    cached: 0,
  };
  // Usage parts count wherever they stand in the script, because the start of the answer already
  // tells the usage. Later ones win, field by field.
  for (const part of parts) if (typeof part === "object" && "usage" in part) Object.assign(usage, part.usage);
  return usage;
}

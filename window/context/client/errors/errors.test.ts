// @vitest-environment happy-dom

import { expect, it } from "vitest";
import { WINDOW_TOO_SMALL } from "../../../../contract";
import { buildProviderErrorNotice } from "./buildProviderErrorNotice";
import {
  isContextWindowExceededError,
  isOutputTruncatedError,
  isRequestTooLargeError,
  isTransientNetworkError,
} from "./errorKinds";
import { extractProviderErrorMessage } from "./providerWords";
import type { ProviderNoticeOptions } from "./types";

// Each row holds an error text, the exact notice expected for it and, where the outcome depends on
// them, the options. The window rows follow the arithmetic of `windowNotice`: a need of 11620
// tokens is rounded up to 12,000, and a fixed part of 11600 exceeds 85% of 8192 (6963.2), so a
// shorter message wouldn't help. With a window of 32768 the limit is 27852.8, so a fixed part of
// 9000 leads to the advice to shorten the message, while 60000 leads to the one about the list of
// files. A guessed window is shown only as "< 12,000".
it.each<[string, string, ProviderNoticeOptions?]>([
  ["", ""],
  ["Response timed out after 429 s", "Response timed out after 429 s"],
  ["No Model Preset was given", "No model is selected for this chat. Choose one from the model selector."],
  [
    "Error 403 project_not_allowed",
    "This project is blocked by your team's policy (403). Ask your admin to allow it.",
  ],
  [
    "vantre_signed_out",
    "You're signed out of Vantre. Sign in to use Vantre models, or choose another model.",
  ],
  [
    "Error 429 Too Many Requests",
    "Rate limit reached (429). Wait a moment and try again, or switch to a different model.",
  ],
  [
    "Error 429 Too Many Requests (after 3 attempts)",
    "Rate limit still active (429). Wait a moment and try again, or switch to a different model.",
  ],
  ["Error 429 (insufficient_quota) You exceeded your current quota.", "You exceeded your current quota."],
  [
    "Error 400 Input is too long for requested model.",
    "The conversation exceeds the model's context window. Summarize it or start a new chat.",
  ],
  [
    "Error 400 prompt is too long: 210000 tokens",
    "The conversation exceeds the model's context window. Summarize it or start a new chat.",
  ],
  [
    "[api_error] overloaded_error Overloaded",
    "The model stopped before finishing its response. Continue to resume. The provider says: Overloaded",
  ],
  [
    "The provider declined to answer: Too long a token list",
    "The provider declined to answer. The provider says: Too long a token list",
  ],
  ["Error 403 Not available in your country.", "Not available in your country."],
  [
    "region_error",
    "This model isn't available in your country or region. Try a different model or provider.",
  ],
  [
    "Error 404 The model x does not exist",
    "x-1 not available. Please confirm that Own serves x-1 and try again.",
    { modelLabel: "Own · x-1" },
  ],
  [
    "[local-engine-down] x",
    "qwen3's local engine is stopped. Start it from the composer or Settings → Models.",
    { isLocal: true, modelLabel: "Local · Local qwen3" },
  ],
  [
    "connect ECONNREFUSED 127.0.0.1:1",
    "Could not reach the AI service. Check that it is running, and that the endpoint in Settings → Models is correct.",
    { isLocal: true },
  ],
  [
    "connect EHOSTUNREACH 10.0.0.9:443",
    "Couldn't reach Acme. Check your internet connection and proxy settings.",
    { providerName: "Acme" },
  ],
  [
    "fetch failed",
    "Couldn't reach Acme. Check your internet connection and proxy settings.",
    { providerName: "Acme" },
  ],
  [
    "fetch failed",
    "Lost the connection to the AI service while it was replying, and couldn't pick the turn back up. The response above is incomplete.",
    { streamedPartialResponse: true },
  ],
  ['Error 400 {"error":{"message":"Tools must have names."}}', "Tools must have names."],
  [
    "Error 400 library/gemma:2b does not support tools",
    "This model can't use tools, which the agent needs. Choose another model, or switch to Manual, which needs none. The provider says: library/gemma:2b does not support tools",
  ],
  ["Error 400 Bad Request", "The provider rejected this request (status 400)."],
  [`Error 422 ${"words ".repeat(50)}`, `${"words ".repeat(50).slice(0, 239).trimEnd()}…`],
  [
    "Error 413 Payload Too Large",
    "This request was too large for the AI service. Remove or shrink an attachment and try again.",
  ],
  [
    "Error 503 upstream down",
    "The AI service is overloaded (status 503). Try again in a few minutes, or switch to a different model.",
  ],
  [
    "Error 500 Internal error: CUDA out of memory (after 3 attempts)",
    "Acme returned an error (status 500). The provider says: Internal error: CUDA out of memory",
    { isLocal: true, providerName: "Acme" },
  ],
  [
    "Error 500 Traceback (most recent call last):\n  File serve.py",
    "Acme returned an error (status 500).",
    { isLocal: true, providerName: "Acme" },
  ],
  ["Error 503 Loading model (after 7 attempts)", "The model is still loading. Try again when it's ready."],
  [
    "Error 401 Invalid API Key",
    "This server wants a key (401). Add it as a provider of its own in Settings → Models, with its address and key.",
    { isLocal: true, providerName: "Local" },
  ],
  [
    "Error 401 no",
    "Not authenticated with Acme (401). Update your API key in Settings → Models.",
    { isLocal: true, providerName: "Acme" },
  ],
  [
    "Error 402 Payment Required",
    "Credit balance too low with Acme (402). Add credit in the provider's billing settings.",
    { providerName: "Acme" },
  ],
  ["Error 402 Payment Required", "Credit balance too low (402).", { omitBillingAction: true }],
  [
    "The request timed out: no output for 10 minutes.",
    "The provider didn't answer in time. Try again, or switch to a different model.",
  ],
  [
    "Error 429 Please try again in 59m12s [retry in 3552s]",
    "Rate limit reached (429). The provider takes requests again in 60 minutes. Wait until then, or switch to a different model.",
  ],
  [
    `${WINDOW_TOO_SMALL}{"window":8192,"needed":11620,"fixed":11600,"hasTools":true}`,
    "This model takes 8,192 tokens, and the agent with its tools needs about 12,000. Choose a model with a larger context window, or switch to Manual, which needs less.",
  ],
  [
    `${WINDOW_TOO_SMALL}{"window":9900,"needed":11620,"fixed":11600,"hasTools":true,"isGuessed":true}`,
    "This model takes < 12,000 tokens, and the agent with its tools needs about 12,000. Choose a model with a larger context window, or switch to Manual, which needs less.",
  ],
  [
    `${WINDOW_TOO_SMALL}{"window":32768,"needed":60100,"fixed":60000,"hasTools":false}`,
    "This model takes 32,768 tokens, and this project's list of files alone needs about 61,000. Choose a model with a larger context window, or let the agent work: it looks files up by itself.",
  ],
  [
    `${WINDOW_TOO_SMALL}{"window":32768,"needed":60100,"fixed":9000,"hasTools":true}`,
    "This message is too long for the model: it would need about 61,000 tokens, and the model takes 32,768. Shorten the message, or choose a model with a larger context window.",
  ],
  ["?", "This request failed unexpectedly."],
])("%j is told as %j", (errorText, notice, options) => {
  // `options` is undefined in rows with two entries, so those check the wording used without a
  // provider's name. The comparison is exact, so any change to a notice's wording must be made in
  // its row too. Some rows share an error text and differ only in options: "fetch failed" blames
  // the connection to Acme, but reports an incomplete reply once part of it was streamed. In the
  // retry row, 3552 seconds are 59.2 minutes, told as 60 so that the user doesn't come back too
  // early.
  expect(buildProviderErrorNotice(errorText, options)).toBe(notice);
});

// The rows mix strings, plain records, an Error and null, because callers may pass whatever was
// thrown. The first two mention the context but are rate limits, and the status or error type must
// win: summarizing the chat wouldn't help there. The record with only a `type` has no message at
// all, yet must be recognized. "The list is too long" shows that "too long" by itself isn't
// enough.
it.each([
  ["Error 429 rate_limit_error: maximum context length", false],
  [{ status: 429, message: "context window" }, false],
  [new Error("This model's maximum context length is 8192 tokens"), true],
  [{ error: { message: "Input exceeds the token allowance" } }, true],
  [{ type: "context_length_exceeded" }, true],
  ["The list is too long", false],
  [null, false],
])("%j is a full context window: %s", (error, isFull) => {
  // `toBe` demands a real boolean, so a merely truthy or falsy result, such as a match or
  // undefined, would fail.
  expect(isContextWindowExceededError(error)).toBe(isFull);
});

it("tells failures apart by record as well as by wording", () => {
  // The flag is enough by itself, without a message or a status.
  expect(isTransientNetworkError({ vantreTransient: true })).toBe(true);
  // Here only the wording tells, since the text has no status code.
  expect(isTransientNetworkError("Provider finish_reason: network_error")).toBe(true);
  // A bare 400 must not count as a network failure.
  expect(isTransientNetworkError("Error 400")).toBe(false);
  // The status may be a string and may sit in a nested `response`.
  expect(isRequestTooLargeError({ response: { status: "413" } })).toBe(true);
  expect(isRequestTooLargeError("request body too large")).toBe(true);
  // The code is found inside the nested `error`, and in capitals, while the next check has it in
  // lower case within a sentence.
  expect(isOutputTruncatedError({ error: { code: "MAX_TOKENS" } })).toBe(true);
  expect(isOutputTruncatedError("Tool calls cutoff by max_tokens")).toBe(true);
  // The word "output" alone must not be taken for a reply that was cut off.
  expect(isOutputTruncatedError("output is fine")).toBe(false);
});

it("shows only words of the provider that say more than the status", () => {
  // `withoutStatus` takes off "Error 403", "[x]", "(y)" and the trailing "[param: key]", which
  // leaves ": - Key expired yesterday". The colon and the dash are then removed by
  // `extractProviderErrorMessage` itself.
  expect(extractProviderErrorMessage("Error 403 [x] (y): - Key expired yesterday [param: key]")).toBe(
    "Key expired yesterday",
  );
  // Each text is turned down for a different reason. The first doesn't begin with "Error" and a
  // status, so it isn't known to be the provider's. The second starts like JSON but can't be
  // parsed. The third leaves "no", a single word. The fourth leaves "404 Not Found!", which
  // `plainWords` reduces to "not found", one of the generic phrases.
  for (const text of [
    "Key expired yesterday",
    "Error 400 {broken",
    "Error 400 no",
    "Error 404 404 Not Found!",
  ])
    expect(extractProviderErrorMessage(text)).toBeNull();
});

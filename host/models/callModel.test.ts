/*
 * Checks model calls from the body of the request to the parts of the answer, against a scripted
 * provider that is started anew for each test. A test queues answers with `provider.next`, makes
 * the call through `run` or `failure`, and then looks at `provider.requests` and
 * `provider.problems()`. The first group is repeated for each entry of `PRESETS`; the later ones
 * cover attachments, servers that the user added and single fields of the request. What a refusal
 * teaches about a model outlasts the call, so tests of this use model names of their own.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished } from "vitest";
import {
  ANSWER_UNREADABLE,
  type ContentBlock,
  type ModelPreset,
  PROTOCOL_REFUSED,
  TOOL_REFUSED,
} from "../../contract";
import { type Part, type ScriptedProvider, startProvider, VENDORS } from "../../tests/support/provider";
import { createCallModel } from "./callModel";
import type { Checked } from "./localServers";
import type { ModelCall, ModelCallError, ModelMessage, ModelPart, ModelTool } from "./modelCall";

let provider: ScriptedProvider;
beforeEach(async () => {
  provider = await startProvider();
  // The presets keep their public addresses, and this variable makes their requests arrive at the
  // scripted provider. Its value belongs to one provider, so a test that replaces `provider` must
  // set it again.
  process.env.VANTRE_PROVIDER_HOSTS = provider.env.VANTRE_PROVIDER_HOSTS;
});
afterEach(async () => {
  // Deleted, not set to `undefined`, since Node would store that as the text "undefined".
  delete process.env.VANTRE_PROVIDER_HOSTS;
  await provider.stop();
});

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "media-"));
  // Only the chat `c1` has a media folder. Files directly in `folder` are outside of it, which the
  // tests of forbidden paths need.
  await mkdir(join(folder, "c1"));
});
afterAll(() => rm(folder, { recursive: true, maxRetries: 10 }));

/**
 * The window of 100,000 tokens makes a request ask for an answer of 25,000, a quarter of it, and
 * several tests expect this number. `fields` comes last, so even an explicit `undefined` replaces
 * a default, as in the tests without a key or a known window.
 */
const preset = (fields: Partial<ModelPreset> = {}): ModelPreset => ({
  provider_id: "custom",
  model_id: "m",
  name: "Custom m",
  provider: "Custom",
  model: "m",
  apiEndpoint: "https://models.example/v1",
  apiKey: "secret-key",
  max_tokens: 100_000,
  ...fields,
});
/**
 * Both fields are needed: a preset with an effort but without the mark that the model supports it
 * sends no effort.
 */
const thinking = { supportsReasoningEffort: true, reasoning_effort: "high" } as const;
/**
 * The addresses differ in form on purpose of coverage: some contain the path of the request, some
 * end with a slash, and each must lead to the right place. The keys serve as test names and,
 * through `keyof typeof PRESETS`, as checked references in the tables below.
 */
const PRESETS = {
  anthropic: preset({
    ...thinking,
    provider_id: "1",
    model: "claude-sonnet-4-6",
    temperature: 1,
    apiEndpoint: "https://api.anthropic.com/v1/messages",
  }),
  "anthropic with a thinking budget": preset({
    ...thinking,
    provider_id: "1",
    model: "claude-haiku-4-5",
    temperature: 1,
    apiEndpoint: "https://api.anthropic.com/v1/messages",
  }),
  openai: preset({
    ...thinking,
    provider_id: "2",
    model: "gpt-5.4",
    temperature: 1,
    apiEndpoint: "https://api.openai.com/v1/",
  }),
  google: preset({
    ...thinking,
    provider_id: "03",
    model: "gemini-3.1-pro-preview",
    temperature: 0,
    apiEndpoint: "https://generativelanguage.googleapis.com/v1beta/models/",
  }),
  "chat completions": preset(),
  "chat completions with returned reasoning": preset({
    capabilities: { requiresReasoningContentWithToolCalls: true },
  }),
};

const READ: ModelTool = {
  name: "Read",
  description: "Reads a file",
  parameters: { type: "object", properties: { file_path: { type: "string" } } },
};
/**
 * The check lets each server pass unchanged, the project plays no part in a chat's media folder,
 * and only the provider id "stored" has a stored key. The function is shared by all tests here, so
 * whatever it remembers passes from one test to the next.
 */
const callModel = createCallModel(
  { check: async <Server>(server: Server) => server as Checked<Server>, whyEnded: () => undefined },
  (_project, chatId) => join(folder, chatId),
  (providerId) => (providerId === "stored" ? "stored-key" : undefined),
);
const user = (content: ModelMessage["content"]): ModelMessage => ({ role: "user", content });
const assistant = (content: ModelMessage["content"]): ModelMessage => ({ role: "assistant", content });

/**
 * Collects the parts until the stream ends. If the call throws, the parts received before are lost
 * with it, and its signal is never aborted unless `call` brings another one. Tests that must act
 * between two parts therefore read the stream themselves.
 */
async function run(call: Partial<ModelCall> = {}): Promise<ModelPart[]> {
  const parts: ModelPart[] = [];
  const { signal } = new AbortController();
  const whole = { preset: preset(), messages: [user("Hi")], tools: [], signal, ...call };
  for await (const part of callModel(whole)) parts.push(part);
  return parts;
}
/**
 * Swaps the outcomes: the call's error becomes the value, and a call that goes well fails the
 * test. Both handlers are in one `then`, since a `catch` after it would also take "The call went
 * well" for the call's error.
 */
const failure = (call: Partial<ModelCall> = {}): Promise<ModelCallError> =>
  run(call).then(
    () => Promise.reject(new Error("The call went well")),
    (error) => error,
  );

describe.each(Object.entries(PRESETS))("%s", (_name, model) => {
  it("streams an answer, and takes it back in the next round", async () => {
    const said: Part[] = [
      { reasoning: "Two files." },
      "I'll look.",
      { call: "Read", input: { file_path: "a" }, id: "call_0" },
      { call: "Read", input: { file_path: "b" }, id: "call_1" },
      { usage: { input: 100, output: 20, cached: 60 } },
    ];
    // Two equal answers are queued for the two rounds. The last call of the test has no queued
    // answer, and the provider then answers in its own way.
    provider.next(...said);
    provider.next(...said);
    const messages: ModelMessage[] = [{ role: "system", content: "Be good." }, user("Hi")];
    const ids = new Set<string>();
    // Each round adds its answer and the results of its calls to `messages`, so the second request
    // contains one earlier round and the third contains two.
    for (let round = 0; round < 2; round++) {
      const parts = await run({ preset: model, tools: [READ], messages });
      const text = (type: string) =>
        parts.map((part) => (part.type === type && "text" in part ? part.text : ""));
      expect([text("reasoning").join(""), text("text").join("")]).toEqual(["Two files.", "I'll look."]);
      const calls = parts.filter((part) => part.type === "tool-call");
      expect(calls.map(({ name, input }) => [name, input])).toEqual([
        ["Read", { file_path: "a" }],
        ["Read", { file_path: "b" }],
      ]);
      for (const { id } of calls) ids.add(id);
      const finish = parts.at(-1);
      if (finish?.type !== "finish") throw new Error("no finish");
      expect(finish.reason).toBe("tool-calls");
      // The count of input tokens includes the cached ones: 100 stays 100, and the 60 aren't taken
      // off.
      expect(finish.usage).toEqual({ inputTokens: 100, outputTokens: 20, cachedInputTokens: 60 });
      // The reasoning isn't added as a block. It can only get back to the provider through
      // `providerState`, which therefore must stay with its message.
      messages.push(
        {
          ...assistant([
            { type: "text", text: "I'll look." },
            ...calls.map(({ id, name, input }) => ({
              type: "tool_use" as const,
              id,
              name,
              input: input ?? {},
            })),
          ]),
          providerState: finish.providerState,
        },
        user(calls.map(({ id }) => ({ type: "tool_result", tool_use_id: id, content: "text" }))),
      );
    }
    // The script uses `call_0` and `call_1` in both rounds, yet the two rounds must give four
    // different ids. With repeated ids, a result couldn't be matched to its call.
    expect(ids.size).toBe(4);
    await run({ preset: model, tools: [READ], messages });
    expect(provider.problems()).toEqual([]);
    // The third request is the one with both rounds in its history, so the thought must be in it
    // twice.
    const thoughts = provider.requests[2].messages.map((message) => message.reasoning).join("");
    expect(thoughts).toBe("Two files.Two files.");
  });

  // Each result's content contains the id of its call, so that the test can find out which results
  // have reached the provider.
  const call = (id: string): ContentBlock => ({ type: "tool_use", id, name: "Commit", input: {} });
  const result = (id: string): ContentBlock => ({
    type: "tool_result",
    tool_use_id: id,
    content: `of ${id}`,
  });
  // Providers can refuse such histories, for example because of two neighbours with one role, a
  // call without a result or an id with unusual characters. The call must repair them before
  // sending.
  it.each<[string, ModelMessage[]]>([
    ["begins and ends with the assistant", [assistant("Files: a"), user("Hi"), assistant("Hm")]],
    [
      "has neighbours of one role and blank texts",
      [user("a"), user(" "), user("b"), assistant(""), user("c")],
    ],
    [
      "has calls without results and results without calls",
      [
        user("a"),
        assistant([{ type: "text", text: " " }, call("x-1"), call("x-2")]),
        user([result("gone"), { type: "text", text: "stop" }, result("x-2")]),
        assistant([call("x-3")]),
      ],
    ],
    [
      "repeats ids that no provider takes",
      [user("a"), ...[1, 2].flatMap(() => [assistant([call("tool 1/ä")]), user([result("tool 1/ä")])])],
    ],
  ])("takes a history that %s", async (_what, messages) => {
    // The history can contain calls even when the request lists no tools, so each one is sent both
    // ways.
    for (const tools of [[READ], []]) await run({ preset: model, tools, messages });
    expect(provider.problems()).toEqual([]);
    for (const request of provider.requests) {
      // A repair must not drop what was said. The texts of plain messages and the contents of
      // results are looked for in the request, even "of gone", whose call doesn't exist.
      const told = JSON.stringify(request.messages);
      for (const { content } of messages)
        if (typeof content === "string") expect(told).toContain(content.trim());
        else
          for (const block of content)
            if (block.type === "tool_result") expect(told).toContain(block.content);
    }
  });

  it("sends no half of an emoji, which would make every later request of the chat fail", async () => {
    await run({ preset: model, messages: [user("cut \ud83d, \\ud83d 😀")] });
    expect(provider.problems()).toEqual([]);
    expect(provider.requests[0].messages[0].text).toBe("cut \ufffd, \\ud83d 😀");
  });

  // The details must be the same whichever protocol the provider speaks. A `retry-after` of 7
  // seconds becomes 7000 milliseconds, while 0 tells nothing and gives no time at all. The API key
  // in a provider's message is replaced by "…", so that it doesn't get into the chat.
  it.each<[string, Part[], Partial<ModelCallError["details"]>, RegExp]>([
    [
      "a refusal",
      [{ refuse: 400, message: "prompt is too long: 9 > 8" }],
      { status: 400 },
      /prompt is too long: 9 > 8$/,
    ],
    [
      "a rate limit",
      [{ refuse: 429, message: "Slow down", headers: { "retry-after": "7" } }],
      { status: 429, retryAfterMs: 7000 },
      /Slow down/,
    ],
    [
      "a rate limit without a time",
      [{ refuse: 429, message: "Slow down", headers: { "retry-after": "0" } }],
      { status: 429 },
      /Slow down/,
    ],
    ["an overloaded provider", [{ refuse: 503, message: "Busy" }], { status: 503 }, /Busy/],
    [
      "a lost connection",
      [{ breakOff: true }],
      { connectionLost: true },
      /ECONNRESET|socket hang up|premature close/,
    ],
    [
      "a break in mid-sentence",
      ["Half a sen", { breakOff: true }],
      { connectionLost: true },
      /ECONNRESET|socket hang up|premature close/,
    ],
    [
      "an error event",
      ["Half a sen", { errorEvent: "Something broke" }],
      { passing: "serverError" },
      /^\[(api|server)_error\].*Something broke/,
    ],
    [
      "a key in the provider's words",
      [{ refuse: 403, message: "secret-key may not" }],
      { status: 403 },
      /^… may not/,
    ],
  ])("tells of %s", async (_what, parts, details, words) => {
    provider.next(...parts);
    const error = await failure({ preset: model });
    expect(error.message).toMatch(words);
    expect(error.details).toMatchObject(details);
    // `toMatchObject` ignores additional fields, so the filled ones are counted too. With a
    // `retry-after` of 0, for example, only `status` may be filled; a waiting time would make it
    // two. Fields that are `undefined` or `false` don't count.
    expect(Object.values(error.details).filter(Boolean)).toHaveLength(Object.keys(details).length);
  });

  // The script uses one word for each reason, and every protocol must lead to the same reason in
  // the `finish` part, here with a hyphen in "content-filter".
  it.each([
    ["length", "length"],
    ["content_filter", "content-filter"],
  ])("tells that it stopped for %s", async (stop, reason) => {
    provider.next("Half", { stop });
    expect((await run({ preset: model })).at(-1)).toMatchObject({ type: "finish", reason });
  });

  // The abort comes from inside the loop, while the provider is silent after its first word. The
  // loop must end without an error and without a `finish` part.
  it("ends quietly when it's aborted", async () => {
    provider.next("Hello", { silence: true });
    const controller = new AbortController();
    const parts: ModelPart[] = [];
    for await (const part of callModel({
      preset: model,
      messages: [user("Hi")],
      tools: [],
      signal: controller.signal,
    })) {
      parts.push(part);
      controller.abort();
    }
    expect(parts).toEqual([{ type: "text", text: "Hello" }]);
  });
});

// An event with a status below 500 is a final refusal, even if a part of the answer has already
// arrived. So the details contain the status and no `passing`, which is kept for failures of the
// server.
it.each<[keyof typeof PRESETS, string, ModelCallError["details"]]>([
  ["anthropic", "invalid_request_error", { status: 400 }],
  ["anthropic", "billing_error", { status: 402 }],
  ["anthropic", "rate_limit_error", { status: 429 }],
  ["openai", "invalid_prompt", { status: 400 }],
  ["openai", "rate_limit_exceeded", { status: 429 }],
  ["chat completions", "insufficient_quota", { status: 429, quota: "spent" }],
  ["chat completions", "403", { status: 403 }],
])("%s: %s is a refusal before an answer and in mid-sentence", async (model, type, details) => {
  const refusal = { errorEvent: "Not now", type };
  // The first script has the refusal at the very start of the stream, the second after some text.
  // Both must give equal details.
  for (const parts of [[refusal], ["Half a sen", refusal]]) {
    provider.next(...parts);
    expect((await failure({ preset: PRESETS[model] })).details).toEqual(details);
  }
});

// After the answer has begun, an error of the server is told as `passing` instead of by its
// status. "502" leads to a known status, so `isUnclear` is false; "upstream_mishap" leads to none,
// so it's true.
it.each<[keyof typeof PRESETS, string, boolean]>([
  ["anthropic", "overloaded_error", false],
  ["openai", "server_error", false],
  ["chat completions", "502", false],
  ["chat completions", "upstream_mishap", true],
])("%s: %s in mid-sentence may pass", async (model, type, isUnclear) => {
  provider.next("Half a sen", { errorEvent: "Not now", type });
  const { details } = await failure({ preset: PRESETS[model] });
  expect(details).toEqual({ passing: "serverError", isUnclear });
});

describe("attachments", () => {
  const PNG =
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
  const GIF = "R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";
  // The declared type is PNG whatever the data is. The tests with a GIF thus show that the type is
  // taken from the bytes, not from this field.
  const image = (data: string): ContentBlock => ({
    type: "image",
    source: { type: "base64", media_type: "image/png", data },
  });
  const stored = (chatId: string, mediaRef: string): ContentBlock => ({
    type: "image",
    source: { type: "file_ref", projectPath: "/project", chatId, mediaRef, media_type: "image/png" },
  });
  const file = (media_type: string, text: string): ContentBlock => ({
    type: "file",
    name: "notes",
    source: { type: "base64", media_type, data: Buffer.from(text).toString("base64") },
  });

  // Each row gives the block, the fields of the preset, the media types that must arrive and a
  // text that the message must contain. What can't be sent is replaced by words, so the model
  // learns that something was "left out" or is "gone" and the request still succeeds.
  it.each<[string, ContentBlock, Partial<ModelPreset>, string[], string]>([
    ["an image", image(PNG), PRESETS.anthropic, ["image/png"], ""],
    ["an image by its bytes", image(GIF), PRESETS.openai, ["image/gif"], ""],
    ["an image that this provider can't read", image(GIF), PRESETS.google, [], "left out"],
    [
      "an image for a model that sees none",
      image(PNG),
      { ...PRESETS.anthropic, visionEnabled: false },
      [],
      "left out",
    ],
    ["a damaged image", image("AAAA"), {}, [], "left out"],
    [
      "an image of more bytes than allowed",
      image(PNG.padEnd(6_000_000, "A")),
      PRESETS.anthropic,
      [],
      "left out",
    ],
    ["a stored image", stored("c1", "a.png"), {}, ["image/png"], ""],
    ["a link out of the media folder", stored("c1", "link.png"), {}, [], "gone"],
    ["a path out of the media folder", stored("c1", "../secret.png"), {}, [], "gone"],
    ["a text file", file("application/json", "{}"), {}, [], '<file name="notes">\n{}\n</file>'],
    ["a document where it's known", file("application/pdf", "%PDF"), PRESETS.openai, ["application/pdf"], ""],
    ["a document where it isn't", file("application/pdf", "%PDF"), {}, [], "left out"],
  ])("sends %s", async (_what, block, fields, media, text) => {
    // This is a readable picture one level above the chat's folder. So only its place can be the
    // reason why the link and the path to it are refused.
    await writeFile(join(folder, "secret.png"), Buffer.from(PNG, "base64"));
    await writeFile(join(folder, "c1", "a.png"), Buffer.from(PNG, "base64"));
    // From the second row on the link already exists, and some systems don't let every user create
    // links. The error is ignored, since a missing file is also expected to be "gone".
    await symlink(join(folder, "secret.png"), join(folder, "c1", "link.png")).catch(() => {});
    await run({ preset: preset(fields), messages: [user([block])] });
    expect(provider.problems()).toEqual([]);
    expect(provider.requests[0].messages[0].media).toEqual(media);
    expect(provider.requests[0].messages[0].text).toContain(text);
  });

  it.each(Object.entries(PRESETS))("shows %s an image that a tool returned", async (_name, model) => {
    const messages: ModelMessage[] = [
      user("a"),
      assistant([{ type: "tool_use", id: "1", name: "Read", input: {} }]),
      user([
        { type: "tool_result", tool_use_id: "1", content: [{ type: "text", text: "a.png" }, image(PNG)] },
      ]),
    ];
    await run({ preset: model, tools: [READ], messages });
    expect(provider.problems()).toEqual([]);
    // Each protocol has its own place for a tool's picture, so the beginning of its Base64 text is
    // looked for in the whole body.
    expect(JSON.stringify(provider.requests[0].body)).toContain(PNG.slice(0, 40));
  });

  // The first server reports a status of 500, after which a request would normally be tried again
  // unchanged. `callFailure` turns it into 400 because of the message, so both rows can be handled
  // as refusals of the picture.
  it.each([
    [500, "image input is not supported - hint: if this is unexpected, you may need to provide the mmproj"],
    [400, "Model does not support images. Please use a model that does."],
  ])("goes on without a tool's picture that its model can't see: %i %s", async (refuse, message) => {
    const messages: ModelMessage[] = [
      user("a"),
      assistant([{ type: "tool_use", id: "1", name: "Read", input: {} }]),
      user([{ type: "tool_result", tool_use_id: "1", content: [image(PNG)] }]),
    ];
    // The status is part of the model's name, so that what is learned in the first row doesn't
    // change the second.
    const model = preset({ model: `blind ${refuse}` });
    provider.next({ refuse, message });
    for (let round = 0; round < 2; round++) await run({ preset: model, tools: [READ], messages });
    const isShown = provider.requests.map(({ body }) => JSON.stringify(body).includes(PNG.slice(0, 40)));
    // Two rounds make three requests: one with the picture, which is refused, its repetition
    // without it, and the second round, which leaves the picture out at once.
    expect(isShown).toEqual([true, false, false]);
  });
});

describe("a server that the user added", () => {
  it("is asked in other ways until one works, and at once in that way from then on", async () => {
    // The usual provider is stopped here because `afterEach` only stops the one that `provider`
    // holds at the end.
    await provider.stop();
    provider = await startProvider({ speaks: ["anthropic-messages"] });
    process.env.VANTRE_PROVIDER_HOSTS = provider.env.VANTRE_PROVIDER_HOSTS;
    const model = preset({ apiEndpoint: "https://models.example/anthropic/" });
    expect((await run({ preset: model }))[0]).toEqual({
      type: "protocol-found",
      apiCompatibility: "anthropic-messages",
    });
    // The found protocol is reported again until the preset contains it.
    expect((await run({ preset: model }))[0].type).toBe("protocol-found");
    const informed = { ...model, apiCompatibility: "anthropic-messages" } as const;
    expect((await run({ preset: informed }))[0].type).not.toBe("protocol-found");
    // Three calls leave three requests at one path. This is compared before the next call, which
    // is meant to fail.
    expect(provider.requests.map(({ path }) => path)).toEqual(Array(3).fill("/anthropic/v1/messages"));
    // A protocol that the user has chosen is binding. The call must fail and name it, although
    // this server would answer in another one.
    const pinned = { apiCompatibility: "openai-responses", apiCompatibilitySource: "user" } as const;
    expect((await failure({ preset: { ...model, ...pinned } })).message).toBe(
      `${PROTOCOL_REFUSED}openai-responses`,
    );
  });

  /** Labels every answer as JSON, with status 200. */
  async function alwaysOk(answer: RequestListener): Promise<ModelPreset> {
    // `writeHead` returns the response, so the listener gets one whose status and type are already
    // set and only has to write the body.
    const server = createServer((request, response) =>
      answer(request, response.writeHead(200, { "content-type": "application/json" })),
    );
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
    // Some listeners never end their response. `close` alone would wait for those connections, so
    // they are cut as well.
    onTestFinished(() => void server.close().closeAllConnections());
    return preset({ apiEndpoint: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1` });
  }

  // The last number counts the requests. A complaint about the endpoint means that the protocol
  // may be wrong, so three ways are tried. A missing model or missing credit would be the same in
  // any protocol, so one request is enough. Without a code of its own the error counts as 400; the
  // code 402 is taken over.
  it.each([
    ["Unexpected endpoint or method. Returning 200 anyway", 400, /^Unexpected endpoint/, 3],
    [{ message: "No model is loaded" }, 400, /^No model is loaded/, 1],
    [{ message: "Add credit", code: 402 }, 402, /^Add credit/, 1],
  ])("is understood when it sends %j as an error with status 200", async (error, status, words, ways) => {
    const paths: unknown[] = [];
    const model = await alwaysOk(({ url }, response) => {
      paths.push(url);
      response.end(JSON.stringify({ error }));
    });
    const { message, details } = await failure({ preset: model });
    expect([message, details.status, paths.length]).toEqual([expect.stringMatching(words), status, ways]);
  });

  it("is heard word by word when it labels its stream as JSON", async () => {
    // The response is written but never ended. If the call waited for the whole body because of
    // the JSON label, the first word would never come.
    const model = await alwaysOk((_request, response) =>
      response.write(`data: ${JSON.stringify({ choices: [{ delta: { content: "Hello" } }] })}\n\n`),
    );
    const { signal } = new AbortController();
    const parts = callModel({ preset: model, messages: [user("Hi")], tools: [], signal });
    // Only the first part is requested, since a loop over all parts would wait for the end of this
    // stream forever.
    expect((await parts[Symbol.asyncIterator]().next()).value).toEqual({ type: "text", text: "Hello" });
  });

  it("counts as lost when its stream ends in good order before the answer does", async () => {
    // The connection closes properly, but no `finish_reason` was sent. Without this check, half an
    // answer would pass for a whole one.
    const model = await alwaysOk((_request, response) =>
      response.end(`data: ${JSON.stringify({ choices: [{ delta: { content: "Hello" } }] })}\n\n`),
    );
    expect((await failure({ preset: model })).details).toEqual({ connectionLost: true });
  });

  it.each([
    ["a whole answer instead of a stream", { choices: [{ message: { content: "Hello" } }] }, {}],
    ["nothing", undefined, { passing: "silent" }],
  ])("isn't taken for out of reach when it sends %s", async (_what, answer, details) => {
    // `JSON.stringify(undefined)` gives `undefined`, so the second row ends the response without a
    // body.
    const model = await alwaysOk((_request, response) => response.end(JSON.stringify(answer)));
    expect(await failure({ preset: model })).toMatchObject({ message: ANSWER_UNREADABLE, details });
  });

  it("may tell its token counts as texts", async () => {
    const usage = { prompt_tokens: "12", completion_tokens: "many" };
    // The answer's own text looks like a token count. Whatever turns counts into numbers must
    // leave this text as it is, while "12" in `usage` becomes 12.
    const choice = { delta: { content: 'Say "total_tokens": "9"' }, finish_reason: "stop" };
    const model = await alwaysOk((_request, response) =>
      response.end(`data: ${JSON.stringify({ choices: [choice], usage })}\n\n`),
    );
    const [text, end] = await run({ preset: model });
    expect(text).toEqual({ type: "text", text: choice.delta.content });
    expect(end).toMatchObject({ reason: "stop", usage: { inputTokens: 12 } });
  });

  // These statuses say nothing against the protocol. The single request also shows that
  // `callModel` leaves it to its caller to try again after a 429 or 500.
  it.each([401, 402, 429, 500])("isn't asked in another way after a %i", async (refuse) => {
    provider.next({ refuse, message: "No" });
    expect((await failure()).details.status).toBe(refuse);
    expect(provider.requests).toHaveLength(1);
  });

  it("isn't asked in another way for a model that it doesn't have", async () => {
    // A 404 could also mean a wrong path, which would be a reason to try another protocol. The
    // message decides that here it's the model that is missing.
    provider.next({ refuse: 404, message: 'model "m" not found, try pulling it first' });
    expect((await failure()).message).toContain("not found, try pulling it first");
    expect(provider.requests).toHaveLength(1);
  });

  it("has the tool named for which it refuses every request", async () => {
    const server = await startProvider({ vendor: VENDORS["llama-server"] });
    onTestFinished(() => server.stop());
    const odd = {
      ...READ,
      name: "mcp__s__odd",
      parameters: { type: "object", properties: { x: { type: "any" } } },
    };
    const tools = ["a", "b", "c", "d"].map((name) => ({ ...READ, name }));
    const model = preset({ apiEndpoint: `${server.address}/v1` });
    // First the four ordinary tools are accepted, which shows that the server has nothing against
    // them or the request itself.
    await run({ preset: model, tools });
    // The refused tool is put in the middle, giving a, b, odd, c, d, so that neither the first nor
    // the last tool can be named by luck. `toSpliced` returns a copy and leaves `tools` unchanged.
    const { message, details } = await failure({ preset: model, tools: tools.toSpliced(2, 0, odd) });
    expect([message, details]).toEqual([`${TOOL_REFUSED}mcp__s__odd`, {}]);
  });

  it("gets no more of what it refused once", async () => {
    const model = preset({ ...thinking, temperature: 0.5, model: "picky" });
    provider.next({ refuse: 400, message: "Unsupported parameter: 'reasoning_effort'" });
    for (let round = 0; round < 2; round++) await run({ preset: model });
    // Two calls make three requests: the refused one, its repetition without the effort, and the
    // second call, which omits it from the start. The temperature wasn't named in the refusal, so
    // it stays.
    expect(provider.requests.map(({ body }) => [body.reasoning_effort, body.temperature])).toEqual([
      ["high", 0.5],
      [undefined, 0.5],
      [undefined, 0.5],
    ]);
  });

  // The limit has to be found among other numbers, such as the 25,000 that was asked for or the
  // lower end of a range like [1, 8192]. With a limit on tokens, exactly that number is asked for
  // next; with credit for 2000 tokens it's 1800, a tenth less.
  it.each([
    [402, "You requested up to 25000 tokens, but can only afford 2000.", 1800],
    [400, "max_tokens: 25000 > 8192, which is the maximum allowed number of output tokens for m", 8192],
    [400, "max_tokens is too large: 25000. This model supports at most 16384 completion tokens.", 16_384],
    [400, "`max_tokens` must be less than or equal to `8192`, the maximum value for `max_tokens`", 8192],
    [422, "Invalid max_tokens value, the valid range of max_tokens is [1, 8192]", 8192],
    [400, "max_new_tokens must be <= 4096. Given: 25000", 4096],
    [400, "max_tokens (25000) exceeds the maximum allowed value of 4096", 4096],
  ])("is asked for no longer an answer than it gives: %i %s", async (refuse, message, accepted) => {
    provider.next({ refuse, message });
    await run();
    expect(provider.requests.map(({ body }) => body.max_tokens)).toEqual([25_000, accepted]);
  });

  it("can write a whole file when nothing is known of it, in each protocol", async () => {
    const unknown = preset({ max_tokens: undefined });
    await run({ preset: unknown });
    await run({ preset: { ...unknown, apiCompatibility: "anthropic-messages" } });
    // Chat completions allow a request without a limit, so none is sent. The Anthropic protocol
    // requires `max_tokens`, so a number must be sent even if the model's window is unknown.
    expect(provider.requests.map(({ body }) => body.max_tokens)).toEqual([undefined, 32_000]);
  });

  it.each<[string, Part, string]>([
    ["inside the stream", { errorEvent: "Unknown: reasoning_effort", type: "400" }, "reasoning_effort"],
    [
      "in other words",
      { refuse: 400, message: "No reasoning levels (reasoning_effort)" },
      "reasoning_effort",
    ],
    ["of the count of tokens", { refuse: 422, message: "Not permitted: stream_options" }, "stream_options"],
  ])("leaves out only what is named by a refusal %s", async (what, refusal, field) => {
    provider.next(refusal);
    // Each row has a model name of its own, since a field that was refused in one row would
    // otherwise be missing from the first request of the next.
    const model = preset({ ...thinking, model: `deepseek-v4 ${what}` });
    await run({ preset: model, tools: [READ], messages: [user("Hi"), assistant("Yes?"), user("Go")] });
    // Takes the refused field out of the first body. The second body must equal what remains, so
    // no other field may be lost or changed. The check that `refused` is defined makes sure that
    // the field was sent at all.
    const { [field]: refused, ...rest } = provider.requests[0].body;
    expect(refused).toBeDefined();
    expect(provider.requests[1].body).toEqual(rest);
  });

  it("tells how long the limit of the vendor behind a gateway holds", async () => {
    // The time comes twice, and the first match counts: "retry in 0.8s" gives 800 ms, and the "0s"
    // after it is ignored. The quota's name ends in "PerMinute", which makes it "passing" although
    // the message speaks of billing.
    const details = [{ violations: [{ quotaId: "RequestsPerMinute" }] }, { retryDelay: "0s" }];
    const raw = JSON.stringify({ error: { message: "Check your billing. Please retry in 0.8s.", details } });
    provider.next({ refuse: 429, message: "Provider returned error", more: { metadata: { raw } } });
    expect((await failure()).details).toEqual({ status: 429, quota: "passing", retryAfterMs: 800 });
  });

  it("tells what the vendor behind a gateway said", async () => {
    // The vendor's error is JSON inside a string field of the gateway's error. Its message is
    // unpacked and put after the gateway's own words, which alone wouldn't tell the cause.
    const metadata = { raw: JSON.stringify({ error: { message: "prompt is too long" } }) };
    provider.next({ refuse: 400, message: "Provider returned error", more: { metadata } });
    expect((await failure()).message).toBe("Provider returned error: prompt is too long");
  });

  it("gets the stored key of its provider when the preset has none", async () => {
    await run({ preset: preset({ provider_id: "stored", apiKey: undefined }) });
    expect(provider.requests[0].key).toBe("stored-key");
  });

  it("gets no credentials where there is no key", async () => {
    const local = preset({ apiEndpoint: `${provider.address}/v1`, apiKey: "" });
    // Each protocol sends its key in its own way, so all three are tried. The headers must be
    // absent, not just without a key in them.
    for (const protocol of ["openai-chat-completions", "openai-responses", "anthropic-messages"] as const)
      await run({ preset: { ...local, apiCompatibility: protocol } });
    for (const { headers } of provider.requests)
      expect([headers.authorization, headers["x-api-key"]]).toEqual([undefined, undefined]);
  });
});

// Without a limit of its own, a window of 8192 gives 8192 / 4 = 2048 tokens for the answer. An
// answer limit as large as the window would leave no room for the question, so the quarter is used
// there too. An expected `undefined` means that the field must not be in the body.
it.each<[string, Partial<ModelPreset>, Record<string, unknown>]>([
  ["the answer limit, not the window", { max_completion_tokens: 9000 }, { max_tokens: 9000 }],
  ["a quarter of the window without a limit", { max_tokens: 8192 }, { max_tokens: 2048 }],
  [
    "a limit that leaves room for the question",
    { max_tokens: 8192, max_completion_tokens: 8192 },
    { max_tokens: 2048 },
  ],
  [
    "no sampling where the gateway chooses",
    { temperature: 1, deferSamplingToGateway: true },
    { temperature: undefined },
  ],
  ["sampling as it's set", { temperature: 0, top_p: 0.9 }, { temperature: 0, top_p: 0.9 }],
  [
    "only what a reasoning model takes",
    { model: "openai/gpt-5.4", temperature: 1, max_completion_tokens: 9000 },
    { temperature: undefined, max_tokens: undefined, max_completion_tokens: 9000 },
  ],
  ["no effort to a model without levels", { reasoning_effort: "high" }, { reasoning_effort: undefined }],
  ["the strongest effort on offer", { ...thinking, reasoning_effort: "max" }, { reasoning_effort: "high" }],
  [
    "a word in place of an effort",
    { ...thinking, reasoning_effort: "off" },
    { reasoning_effort: undefined, messages: [{ role: "user", content: "Hi /no_think" }] },
  ],
])("sends %s", async (_what, fields, expected) => {
  await run({ preset: preset(fields) });
  expect(provider.problems()).toEqual([]);
  // Only the fields named in a row are compared. The second argument of `expect` puts the field's
  // name into the failure message.
  for (const [field, value] of Object.entries(expected))
    expect(provider.requests[0].body[field], field).toEqual(value);
});

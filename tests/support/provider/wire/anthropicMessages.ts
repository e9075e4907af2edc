/*
 * Plays the server side of the Anthropic Messages protocol for tests. One part turns a request
 * body into the common message form, a second notes what is wrong with the body, and a third
 * streams an answer as named events. The check walks the raw blocks first and then hands the
 * result of `read` to the shared conversation rules. The writer keeps the current block in its
 * closure, so `start` has to come first and `end` last, with pieces between them in the order of
 * the answer. Signatures that it gives out are recognised when the reasoning comes back in a later
 * request.
 */
import type { SeenMessage } from "../script";
import { type AnswerWriter, asText, freshId, type Json, type Problems, textsIn, type WireForm } from "./form";

/**
 * Stops that aren't listed pass through `end` unchanged: "length" becomes "max_tokens", while
 * "tool_use" stays as it is.
 */
const STOP_REASONS: Record<string, string> = { length: "max_tokens", content_filter: "refusal" };

/**
 * Gives every caller one shape to walk. A plain string becomes a single text block, even when
 * empty, so its text still gets checked; null or missing content becomes no blocks, which `check`
 * reports as empty content.
 */
const blocksOf = (content: Json): Json[] =>
  typeof content === "string" ? [{ type: "text", text: content }] : (content ?? []);

export const anthropicMessages: WireForm = {
  protocol: "anthropic-messages",
  fits: (path) => path.endsWith("/messages"),
  // The `x-api-key` header wins; a bearer token counts when that header is absent, and no key at
  // all reads as an empty string.
  key: (headers) => headers["x-api-key"] ?? headers.authorization?.replace(/^Bearer /, "") ?? "",

  read(body) {
    return {
      model: body.model,
      system: asText(body.system ?? ""),
      tools: (body.tools ?? []).map((tool: Json) => tool.name),
      messages: (body.messages ?? []).map((message: Json): SeenMessage => {
        const blocks = blocksOf(message.content);
        const of = (type: string) => blocks.filter((block) => block.type === type);
        return {
          role: message.role,
          text: textsIn(message.content).join(""),
          texts: textsIn(message.content),
          reasoning: of("thinking")
            .map((block) => block.thinking)
            .join(""),
          calls: of("tool_use").map(({ id, name, input }) => ({ id, name, input })),
          results: of("tool_result").map((block) => ({ id: block.tool_use_id, text: asText(block.content) })),
          media: [...of("image"), ...of("document")].map((block) => block.source?.media_type),
        };
      }),
    };
  },

  check(body, problems, headers) {
    problems.fields(
      "body",
      body,
      "model messages max_tokens system tools tool_choice stream temperature top_p top_k stop_sequences thinking output_config metadata cache_control service_tier",
    );
    if (!headers["anthropic-version"]) problems.add("anthropic-version: header is required");
    if (!(Number.isInteger(body.max_tokens) && body.max_tokens > 0))
      problems.add("max_tokens: must be an integer above 0");
    let marks = 0;
    // Counts cache marks over system, tools and messages together, since the limit of 4 below
    // holds for the whole request: one on system, one on a tool and three on messages make 5 and
    // are noted.
    const mark = (where: string, block: Json) => {
      if (!block.cache_control) return;
      marks++;
      problems.fields(`${where}.cache_control`, block.cache_control, "type ttl");
    };
    if (typeof body.system === "string") problems.text("system", body.system);
    else
      (body.system ?? []).forEach((block: Json, index: number) => {
        problems.fields(`system.${index}`, block, "type text cache_control");
        problems.text(`system.${index}`, block.text);
        mark(`system.${index}`, block);
      });
    for (const tool of body.tools ?? []) {
      problems.fields(
        `tools.${tool.name}`,
        tool,
        "name description input_schema cache_control type eager_input_streaming",
      );
      problems.toolName("tools", tool.name);
      if (tool.input_schema?.type !== "object")
        problems.add(`tools.${tool.name}.input_schema.type: must be "object"`);
      mark(`tools.${tool.name}`, tool);
    }
    (body.messages ?? []).forEach((message: Json, index: number) => {
      const where = `messages.${index}`;
      problems.fields(where, message, "role content");
      if (!["user", "assistant"].includes(message.role)) problems.add(`${where}.role: ${message.role}`);
      const blocks = blocksOf(message.content);
      if (!blocks.length) problems.add(`${where}: all messages must have non-empty content`);
      blocks.forEach((block, at) => {
        checkBlock(`${where}.content.${at}`, block, message.role, problems);
        mark(`${where}.content.${at}`, block);
      });
      // With the blocks tool_result, text, tool_result, `firstOther` is 1 and the rest from there
      // still holds a result, so the message is noted. If there are results alone, the index is -1
      // and nothing needs checking.
      const firstOther = blocks.findIndex((block) => block.type !== "tool_result");
      if (firstOther >= 0 && blocks.slice(firstOther).some((block) => block.type === "tool_result"))
        problems.add(`${where}: tool results must come first`);
      if (blocks.some((block) => /^tool_/.test(block.type)) && !body.tools?.length)
        problems.add("tools: requests with tool blocks must define tools");
    });
    if (marks > 4) problems.add(`A maximum of 4 blocks with cache_control may be provided. Found ${marks}.`);
    checkThinking(body, problems);
    // Calls through `this`, so `check` has to be invoked as a method of the form. The path can be
    // empty because this `read` takes everything from the body.
    problems.conversation(this.read(body, "").messages);
  },

  refusal: (_status, message, type = "invalid_request_error") => ({
    type: "error",
    error: { type, message },
  }),

  answer(send, model): AnswerWriter {
    // Starts below zero because `block` raises it before use, which gives the first block index 0.
    let index = -1;
    let open: string | undefined;
    let called = false;
    const event = (type: string, data: object) => send({ type, ...data }, type);
    const delta = (data: object) => event("content_block_delta", { index, delta: data });
    // The signature has to go out before the stop event, while `index` still names the thinking
    // block. With nothing open it does nothing, so `end` can call it even after an answer without
    // content.
    const close = () => {
      if (open === "thinking") delta({ type: "signature_delta", signature: freshId("sig_") });
      if (open) event("content_block_stop", { index });
      open = undefined;
    };
    const block = (type: string, start: object) => {
      // Successive pieces of text or reasoning continue the open block, but each tool call gets
      // its own. Text, text, call, call thus yields blocks 0, 1 and 2.
      if (open === type && type !== "tool_use") return;
      close();
      open = type;
      event("content_block_start", { index: ++index, content_block: { type, ...start } });
    };
    return {
      // `usage.input` includes the cached tokens, while this protocol reports the three parts
      // separately. An input of 100 with 30 cached and 20 written is sent as 50, 30 and 20.
      start: (usage) =>
        event("message_start", {
          message: {
            id: freshId("msg_"),
            type: "message",
            role: "assistant",
            model,
            content: [],
            stop_reason: null,
            stop_sequence: null,
            usage: {
              input_tokens: usage.input - usage.cached - (usage.cacheWritten ?? 0),
              cache_creation_input_tokens: usage.cacheWritten ?? 0,
              cache_read_input_tokens: usage.cached,
              output_tokens: 1,
            },
          },
        }),
      text(piece) {
        block("text", { text: "" });
        delta({ type: "text_delta", text: piece });
      },
      reasoning(piece) {
        block("thinking", { thinking: "", signature: "" });
        delta({ type: "thinking_delta", thinking: piece });
      },
      call(id, name, pieces) {
        called = true;
        block("tool_use", { id, name, input: {} });
        for (const piece of pieces) delta({ type: "input_json_delta", partial_json: piece });
      },
      error: (message, type = "api_error") => event("error", { error: { type, message } }),
      // The default is worked out when `end` runs, so it knows whether `call` was used before. The
      // open block is closed first, as no block may still be running when the message's final
      // delta arrives.
      end(stop = called ? "tool_use" : "end_turn", usage, explanation) {
        close();
        const reason = STOP_REASONS[stop] ?? stop;
        event("message_delta", {
          delta: {
            stop_reason: reason,
            stop_sequence: null,
            stop_details: explanation && { type: "refusal", explanation },
          },
          usage: { output_tokens: usage.output },
        });
        event("message_stop", {});
      },
    };
  },
};

/**
 * Fields that each block type may have, and the role that it is bound to. A type without `role`
 * may stand in messages of either side.
 */
const BLOCKS: Record<string, { fields: string; role?: string }> = {
  text: { fields: "type text cache_control" },
  image: { fields: "type source cache_control", role: "user" },
  document: { fields: "type source title context cache_control citations", role: "user" },
  tool_use: { fields: "type id name input cache_control", role: "assistant" },
  tool_result: { fields: "type tool_use_id content is_error cache_control", role: "user" },
  thinking: { fields: "type thinking signature", role: "assistant" },
  redacted_thinking: { fields: "type data", role: "assistant" },
};

function checkBlock(where: string, block: Json, role: string, problems: Problems): void {
  const known = BLOCKS[block.type];
  // An unknown type ends the check here, because there is no field list to compare the block with.
  if (!known) return problems.add(`${where}.type: ${block.type}`);
  problems.fields(where, block, known.fields);
  if (known.role && known.role !== role)
    problems.add(`${where}: ${block.type} blocks can't be in ${role} messages`);
  if (block.type === "text") problems.text(where, block.text);
  if (block.type === "image") problems.image(where, block.source?.media_type, block.source?.data);
  if (block.type === "tool_use") {
    problems.id(where, block.id);
    problems.toolName(where, block.name);
    if (typeof block.input !== "object" || !block.input || Array.isArray(block.input))
      problems.add(`${where}.input: must be an object`);
  }
  // Parts of a result are checked as user content, which lets images through and refuses, for
  // example, a nested `tool_use`.
  if (block.type === "tool_result" && Array.isArray(block.content))
    for (const part of block.content) checkBlock(`${where}.content`, part, "user", problems);
  // Matches the prefix that `close` gives its signatures, so reasoning sent back without one is
  // noted.
  if (block.type === "thinking" && !/^sig_/.test(block.signature))
    problems.add(`${where}: invalid signature`);
}

function checkThinking(body: Json, problems: Problems): void {
  const type = body.thinking?.type;
  // Types other than "enabled" still get the temperature rule below, but not the rules on budget
  // and running turn.
  if (!type || type === "disabled") return;
  if (body.temperature !== undefined && body.temperature !== 1)
    problems.add("temperature may only be set to 1 when thinking is enabled");
  if (type !== "enabled") return;
  // Negating the whole condition also catches a missing budget, since comparisons with undefined
  // are false. With `max_tokens` 2048, a budget of 2047 passes and 2048 doesn't.
  if (!(body.thinking.budget_tokens >= 1024 && body.thinking.budget_tokens < body.max_tokens))
    problems.add("thinking.budget_tokens: must be at least 1024 and less than max_tokens");
  const messages: Json[] = body.messages ?? [];
  // A turn starts at the last user message without tool results, since results merely continue it.
  // For question, tool call, result, `start` is 0 and the message with the call must begin with
  // thinking. If the question comes last, no message follows it and nothing is checked.
  const start = messages.findLastIndex(
    ({ role, content }) =>
      role === "user" && !blocksOf(content).some((block) => block.type === "tool_result"),
  );
  const first = messages[start + 1];
  if (first && !/thinking/.test(blocksOf(first.content)[0]?.type))
    problems.add(
      "Expected `thinking` or `redacted_thinking`, but the running turn begins with another block",
    );
}

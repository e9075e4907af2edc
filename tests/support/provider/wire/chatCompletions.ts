/*
 * Plays the server side of the OpenAI chat completions protocol, with the deviations that a
 * `Vendor` describes. Requests are folded into the common message form, in which tool results
 * belong to a user message, and that form goes through the shared conversation rules after the
 * checks on the raw body. Answers go out as chunks under a single id, closed by a usage chunk and
 * an end mark. The vendor settings work in both directions: they decide how reasoning is streamed
 * and also what a later request must bring back.
 */
import type { SeenMessage } from "../script";
import type { Vendor } from "../vendors";
import {
  type AnswerWriter,
  asText,
  dataUrl,
  emptyMessage,
  freshId,
  type Json,
  type Problems,
  parsed,
  textsIn,
  type WireForm,
} from "./form";
import { bearerKey, openaiRefusal } from "./openai";

export const chatCompletions: WireForm = {
  protocol: "openai-chat-completions",
  fits: (path) => path.endsWith("/chat/completions"),
  key: bearerKey,
  refusal: openaiRefusal,

  read(body) {
    const messages: SeenMessage[] = [];
    // True while the last message read was a tool result, so that further results and a following
    // user message join the same entry.
    let afterTool = false;
    for (const message of body.messages ?? []) {
      if (message.role === "system" || message.role === "developer") continue;
      if (message.role === "tool") {
        // This protocol sends each result as its own message, while the conversation rules expect
        // all results in the one message after the calls. An assistant message with two calls,
        // then tool, tool, user becomes two entries: the assistant's, and a user's with two
        // results and the text.
        if (!afterTool) messages.push(emptyMessage("user"));
        messages.at(-1)?.results.push({ id: message.tool_call_id, text: asText(message.content) });
        afterTool = true;
        continue;
      }
      // a user message right after tool messages belongs to the same turn
      const seen =
        afterTool && message.role === "user" ? (messages.at(-1) as SeenMessage) : emptyMessage(message.role);
      if (!(afterTool && message.role === "user")) messages.push(seen);
      afterTool = false;
      seen.text += asText(message.content ?? "");
      seen.texts.push(...textsIn(message.content));
      seen.reasoning = message.reasoning_content ?? message.reasoning ?? "";
      for (const call of message.tool_calls ?? [])
        seen.calls.push({ id: call.id, name: call.function?.name, input: parsed(call.function?.arguments) });
      // Parts other than text are taken as data URLs, of an image or a file; one that doesn't
      // parse adds an empty media type.
      if (Array.isArray(message.content))
        for (const part of message.content)
          if (part.type !== "text")
            seen.media.push(dataUrl(part.image_url?.url ?? part.file?.file_data).mediaType);
    }
    return {
      model: body.model,
      system: (body.messages ?? [])
        .filter((message: Json) => /system|developer/.test(message.role))
        .map((message: Json) => asText(message.content))
        .join("\n\n"),
      messages,
      tools: (body.tools ?? []).map((tool: Json) => tool.function?.name),
    };
  },

  check(body, problems, _headers, vendor) {
    // Runs on the raw messages, because `read` merges tool and user messages and would hide their
    // order.
    checkVendorRules(body, problems, vendor);
    problems.fields(
      "body",
      body,
      "model messages max_tokens max_completion_tokens temperature top_p stop stream stream_options tools tool_choice parallel_tool_calls reasoning_effort reasoning frequency_penalty presence_penalty seed user response_format",
    );
    const systems = (body.messages ?? []).filter((message: Json) => /system|developer/.test(message.role));
    // Comparing by identity works since `filter` keeps the same objects. A single system message
    // in second place is therefore noted just as two of them are.
    if (systems.length > 1 || (systems.length && systems[0] !== body.messages[0]))
      problems.add("messages: only one system message, at the beginning");
    (body.messages ?? []).forEach((message: Json, index: number) => {
      const where = `messages.${index}`;
      problems.fields(
        where,
        message,
        {
          assistant: `role content tool_calls ${reasoningFields(vendor)}`,
          tool: "role content tool_call_id",
        }[message.role as string] ?? "role content",
      );
      if (message.role === "assistant" && message.tool_calls && message.content === null) return;
      if (message.role === "tool") {
        // The accepted form of an id depends on the model: "functions.search:0" passes for a model
        // with "kimi" in its name, while others need nine letters or digits, or "call_" followed
        // by some.
        problems.id(
          where,
          message.tool_call_id,
          /kimi/i.test(body.model) ? /^functions\.[\w-]+:\d+$/ : /^[a-zA-Z0-9]{9}$|^call_[a-zA-Z0-9]+$/,
        );
        if (typeof message.content !== "string") problems.add(`${where}.content: must be a text`);
      } else if (Array.isArray(message.content)) {
        if (!message.content.length) problems.add(`${where}.content: must not be empty`);
        for (const part of message.content) {
          if (part.type === "text") problems.text(where, part.text);
          if (part.type === "image_url") {
            const { mediaType, data } = dataUrl(part.image_url.url);
            problems.image(where, mediaType, data);
          }
        }
      } else problems.text(where, message.content);
      for (const call of message.tool_calls ?? []) {
        problems.fields(`${where}.tool_calls`, call, "id type function");
        problems.toolName(`${where}.tool_calls`, call.function?.name);
        // `parsed` hands back the text itself if it isn't JSON, so broken arguments show up as a
        // string here.
        if (typeof parsed(call.function?.arguments) !== "object")
          problems.add(`${where}.tool_calls: arguments must be a JSON object`);
      }
    });
    for (const tool of body.tools ?? []) problems.toolName("tools", tool.function?.name);
    problems.conversation(this.read(body, "").messages);
  },

  answer(send, model, vendor): AnswerWriter {
    const id = freshId("chatcmpl-");
    // Serves both as the index of the next call and, in `end`, as the sign that the answer made
    // calls.
    let calls = 0;
    let hasThought = false;
    // For vendors that don't sign, this is false or undefined, and spreading that into a delta
    // adds nothing.
    const detail = (fields: object) =>
      vendor.signsReasoning && { reasoning_details: [{ type: "reasoning.text", index: 0, ...fields }] };
    const chunk = (delta: object, finish: string | null = null, more: object = {}) =>
      send({
        id,
        object: "chat.completion.chunk",
        created: Math.floor(Date.now() / 1000),
        model,
        choices: [{ index: 0, delta, finish_reason: finish }],
        ...more,
      });
    return {
      start: () => chunk({ role: "assistant", content: "" }),
      text: (piece) => chunk({ content: piece }),
      reasoning(piece) {
        hasThought = true;
        chunk({ [vendor.reasoningField ?? "reasoning_content"]: piece, ...detail({ text: piece }) });
      },
      call(callId, name, pieces) {
        const index = calls++;
        // The signature goes out once, ahead of the first call. The empty text appears only after
        // reasoning was streamed; otherwise `text` stays absent, so that it equals the equally
        // absent `reasoning` when `checkVendorRules` compares the two.
        if (!index && vendor.signsReasoning)
          chunk({ ...detail({ ...(hasThought && { text: "" }), signature: freshId("sig_") }) });
        chunk({ tool_calls: [{ index, id: callId, type: "function", function: { name, arguments: "" } }] });
        // Only the opening chunk has the id and name; the index ties these argument pieces to it.
        for (const piece of pieces) chunk({ tool_calls: [{ index, function: { arguments: piece } }] });
      },
      error: (message, type = "server_error") => send({ error: { message, type, param: null, code: null } }),
      end(stop = calls ? "tool_calls" : "stop", usage) {
        chunk({}, stop);
        // Usage follows the finish reason in a chunk without choices. For an output of 50 with 20
        // of reasoning, a vendor that counts apart reports 30 completion tokens, yet the total
        // still includes all 50.
        send({
          id,
          object: "chat.completion.chunk",
          created: Math.floor(Date.now() / 1000),
          model,
          choices: [],
          usage: {
            prompt_tokens: usage.input,
            completion_tokens: usage.output - (vendor.countsReasoningApart ? (usage.reasoning ?? 0) : 0),
            completion_tokens_details: { reasoning_tokens: usage.reasoning ?? 0 },
            cost: usage.cost,
            total_tokens: usage.input + usage.output,
            prompt_tokens_details: { cached_tokens: usage.cached },
          },
        });
        send("[DONE]");
      },
    };
  },
};

function reasoningFields({
  returnedReasoning,
  signsReasoning,
  reasoningField = "reasoning_content",
}: Vendor): string {
  // Without a field in the list, any reasoning in an assistant message is noted as an unknown
  // field.
  if (returnedReasoning === "refused") return "";
  return signsReasoning ? "reasoning reasoning_content reasoning_details" : reasoningField;
}

function checkVendorRules({ messages = [], tools, model }: Json, problems: Problems, vendor: Vendor): void {
  // Tool results have their own role here, so the last user message marks the start of the running
  // turn. With no user message this is -1 and every message counts as part of the turn.
  const turnStart = messages.findLastIndex(({ role }: Json) => role === "user");
  const demandsReasoning =
    (vendor.returnedReasoning === "demanded" && model !== "deepseek-chat") || /kimi-k3/.test(model);
  messages.forEach((message: Json, index: number) => {
    if (vendor.refusesUserAfterTool && message.role === "user" && messages[index - 1]?.role === "tool")
      problems.add("Unexpected role 'user' after role 'tool'");
    // The rules on returned reasoning below apply to assistant messages in requests that offer
    // tools.
    if (message.role !== "assistant" || !tools?.length) return;
    if (demandsReasoning && !message.reasoning_content && !message.reasoning)
      problems.add("The `reasoning_content` in the thinking mode must be passed back to the API.");
    const [detail, ...more] = message.reasoning_details ?? [];
    // Within the running turn, the streamed details must come back merged into one entry that has
    // the signature and the same text as `reasoning`. Leftover separate pieces are noted through
    // `more`.
    if (
      vendor.signsReasoning &&
      index > turnStart &&
      (!detail?.signature || more.length || detail.text !== message.reasoning)
    )
      problems.add(`messages.${index}: reasoning details must be preserved`);
  });
}

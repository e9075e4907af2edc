/*
 * Plays the server's side of the Responses protocol: it turns a request body into plain messages,
 * reports where the body breaks the protocol's rules, and writes an answer as a stream of numbered
 * events. Checking reads the body too, so that the conversation as a whole can be judged in the
 * common form. The writer keeps one output item open at a time, and a piece of another kind closes
 * it and opens the next. The encrypted content and the phase that it hands out are what the check
 * looks for when a client sends these items back.
 */
import type { SeenMessage } from "../script";
import {
  type AnswerWriter,
  asText,
  dataUrl,
  emptyMessage,
  freshId,
  type Json,
  parsed,
  textsIn,
  type WireForm,
} from "./form";
import { bearerKey, openaiRefusal } from "./openai";

/**
 * Holds for gpt-5.4 to gpt-5.9 and, as the end is left open, for names that go on after that. A
 * name such as gpt-5.1 doesn't match.
 */
const hasPhases = (model: string): boolean => /^gpt-5\.[4-9]/.test(model);

export const openaiResponses: WireForm = {
  protocol: "openai-responses",
  fits: (path) => path.endsWith("/responses"),
  key: bearerKey,
  refusal: openaiRefusal,

  read(body) {
    const messages: SeenMessage[] = [];
    // Items of one side that follow each other gather in one message. A question, two calls and
    // their two outputs become three messages: the user's, the assistant's with both calls, and
    // the user's with both results. System and developer items never get here, so they don't split
    // a message.
    const side = (role: SeenMessage["role"]): SeenMessage => {
      if (messages.at(-1)?.role !== role) messages.push(emptyMessage(role));
      return messages.at(-1) as SeenMessage;
    };
    const items: Json[] = body.input ?? [];
    for (const item of items) {
      if (item.type === "function_call")
        side("assistant").calls.push({ id: item.call_id, name: item.name, input: parsed(item.arguments) });
      else if (item.type === "function_call_output")
        side("user").results.push({ id: item.call_id, text: asText(item.output) });
      else if (item.type === "reasoning")
        side("assistant").reasoning += (item.summary ?? []).map((part: Json) => part.text).join("");
      else if (item.role === "user" || item.role === "assistant") {
        const message = side(item.role);
        message.text += asText(item.content);
        message.texts.push(...textsIn(item.content));
        for (const part of Array.isArray(item.content) ? item.content : [])
          if (part.type === "input_image" || part.type === "input_file")
            message.media.push(dataUrl(part.image_url ?? part.file_data).mediaType);
      }
    }
    return {
      model: body.model,
      system: items
        .filter((item) => /system|developer/.test(item.role))
        .map((item) => asText(item.content))
        .join("\n\n"),
      messages,
      tools: (body.tools ?? []).map((tool: Json) => tool.name),
    };
  },

  // Item by item first, then the tools, then the whole conversation. Rules about neighbours look
  // at `body.input` by index, where a missing neighbour at either end counts as undefined.
  check(body, problems) {
    problems.fields(
      "body",
      body,
      "model input instructions max_output_tokens temperature top_p stream store include reasoning tools tool_choice parallel_tool_calls text user prompt_cache_key metadata truncation",
    );
    // A request without any reasoning setting is refused as well, since only an explicit effort of
    // "none" allows a temperature for these models.
    if (
      /^(o\d|gpt-[5-9])/.test(body.model) &&
      body.reasoning?.effort !== "none" &&
      body.temperature !== undefined
    )
      problems.add("Unsupported parameter: 'temperature' is not supported with this model.");
    (body.input ?? []).forEach((item: Json, index: number) => {
      const where = `input[${index}]`;
      if (item.type === "function_call") {
        problems.fields(where, item, "type call_id name arguments id status");
        problems.id(where, item.call_id);
        problems.toolName(where, item.name);
      } else if (item.type === "function_call_output") problems.fields(where, item, "type call_id output");
      else if (item.type === "reasoning") {
        problems.fields(where, item, "type id summary encrypted_content");
        // With `store` set to false the server has nothing to look an id up in, so the item must
        // bring the encrypted content that `close` gave it.
        if (body.store === false && !/^enc_/.test(item.encrypted_content))
          problems.add(
            `Item with id '${item.id}' not found. Items are not persisted when \`store\` is set to false.`,
          );
        // Reasoning may be followed by a call, by more reasoning or by an item with a role.
        // Reasoning at the end of the input, or right before a call's output, is reported.
        if (
          !["function_call", "reasoning"].includes(body.input[index + 1]?.type) &&
          !body.input[index + 1]?.role
        )
          problems.add(
            `Item '${item.id}' of type 'reasoning' was provided without its required following item.`,
          );
      } else {
        problems.fields(where, item, "type role content id phase status");
        if (item.role === "assistant" && hasPhases(body.model) && !item.phase)
          problems.add(`${where}: phase is missing`);
        if (
          item.role === "assistant" &&
          body.input[index - 1]?.type === "function_call" &&
          body.input[index + 1]?.type === "function_call_output"
        )
          problems.add(`${where}: an answer stands between a call and its output`);
        if (typeof item.content === "string") problems.text(where, item.content);
        for (const part of Array.isArray(item.content) ? item.content : []) {
          // Covers both input_text and output_text, whichever side the message is from.
          if (/text$/.test(part.type)) problems.text(where, part.text);
          if (part.type === "input_image") {
            const { mediaType, data } = dataUrl(part.image_url);
            problems.image(where, mediaType, data);
          }
        }
      }
    });
    for (const tool of body.tools ?? []) {
      problems.toolName("tools", tool.name);
      // A tool that leaves `strict` out is reported too; only an explicit false passes.
      if (tool.strict !== false)
        problems.add(`tools.${tool.name}: a strict schema makes every argument required`);
    }
    // Goes through `this`, so `check` has to be called as a method of the form.
    problems.conversation(this.read(body, "").messages);
  },

  answer(send, model, { hasLooseResponses }, willCall): AnswerWriter {
    const id = freshId("resp_");
    let sequence = 0;
    let index = -1;
    let item: Json;
    const event = (type: string, data: Json) => {
      // With loose responses each event names its item by a new id, so a client can't match events
      // by id and has to go by `output_index`. The spread comes last in `send`, which lets the new
      // id replace the real one. A function call keeps its `call_id`.
      const loose =
        hasLooseResponses &&
        (data.item
          ? { item: { ...data.item, id: freshId("it_") } }
          : data.item_id && { item_id: freshId("it_") });
      send({ type, sequence_number: sequence++, ...data, ...loose }, type);
    };
    const response = (status: string, more: object = {}) => ({
      response: { id, object: "response", created_at: Math.floor(Date.now() / 1000), status, model, ...more },
    });
    // Does nothing when no item is open, so `end` can call it even after an empty answer. The
    // event carries a copy, with the status and the encrypted content added there.
    const close = () => {
      if (!item) return;
      const done: Json = { ...item, status: "completed" };
      if (item.type === "reasoning") {
        event("response.reasoning_summary_part.done", {
          item_id: item.id,
          output_index: index,
          summary_index: 0,
        });
        done.encrypted_content = freshId("enc_");
      }
      event("response.output_item.done", { output_index: index, item: done });
      item = undefined;
    };
    // Answers whether a new item began, which tells the caller to announce its first part.
    // Reasoning, reasoning, text gives true, false, true, with output indexes 0, 0 and 1. Calls
    // never continue an earlier item, so two in a row get an index each.
    const open = (next: Json) => {
      if (item?.type === next.type && next.type !== "function_call") return false;
      close();
      item = next;
      event("response.output_item.added", { output_index: ++index, item });
      return true;
    };
    return {
      start() {
        event("response.created", response("in_progress"));
        event("response.in_progress", response("in_progress"));
      },
      // The item is built for every piece, but `open` drops it while a message is already open.
      // Its id and phase therefore stay those of the first piece.
      text(piece) {
        if (
          open({
            type: "message",
            id: freshId("msg_"),
            role: "assistant",
            content: [],
            ...(hasPhases(model) && { phase: willCall ? "commentary" : "final_answer" }),
            status: "in_progress",
          })
        )
          event("response.content_part.added", {
            item_id: item.id,
            output_index: index,
            content_index: 0,
            part: { type: "output_text", text: "", annotations: [] },
          });
        event("response.output_text.delta", {
          item_id: item.id,
          output_index: index,
          content_index: 0,
          delta: piece,
        });
      },
      reasoning(piece) {
        if (open({ type: "reasoning", id: freshId("rs_"), summary: [] }))
          event("response.reasoning_summary_part.added", {
            item_id: item.id,
            output_index: index,
            summary_index: 0,
            part: { type: "summary_text", text: "" },
          });
        // Loose responses stream reasoning under another event name and index field, though the
        // part around it is still announced as a summary.
        event(hasLooseResponses ? "response.reasoning_text.delta" : "response.reasoning_summary_text.delta", {
          item_id: item.id,
          output_index: index,
          [hasLooseResponses ? "content_index" : "summary_index"]: 0,
          delta: piece,
        });
      },
      call(callId, name, pieces) {
        open({
          type: "function_call",
          id: freshId("fc_"),
          call_id: callId,
          name,
          arguments: "",
          status: "in_progress",
        });
        for (const piece of pieces)
          event("response.function_call_arguments.delta", {
            item_id: item.id,
            output_index: index,
            delta: piece,
          });
        // Must be set before the item closes, as `close` copies the item into its done event. The
        // item stays open until the next one or the end.
        item.arguments = pieces.join("");
        event("response.function_call_arguments.done", {
          item_id: item.id,
          output_index: index,
          arguments: item.arguments,
        });
      },
      // Sends the error alone and leaves the open item unclosed.
      error: (message, type = "server_error") => event("error", { code: type, message, param: null }),
      // The last item is closed first, so that its done event comes before the response's own end.
      // Cached tokens are a detail of the input and aren't added: 100 in, 80 of them cached, and
      // 20 out give a total of 120.
      end(stop, usage) {
        close();
        const totals = {
          usage: {
            input_tokens: usage.input,
            input_tokens_details: { cached_tokens: usage.cached },
            output_tokens: usage.output,
            output_tokens_details: { reasoning_tokens: 0 },
            total_tokens: usage.input + usage.output,
          },
        };
        if (!stop) event("response.completed", response("completed", totals));
        else {
          // Only "length" has a name of its own here; other stops are passed on as the reason
          // unchanged.
          const reason = stop === "length" ? "max_output_tokens" : stop;
          event("response.incomplete", response("incomplete", { ...totals, incomplete_details: { reason } }));
        }
      },
    };
  },
};

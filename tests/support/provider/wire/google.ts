/*
 * Plays the server side of Google's streaming generateContent protocol. Requests are read into the
 * common message form, with "model" turned into "assistant" and split user turns joined, so that
 * the shared conversation rules can judge them. Calls and their results are paired by id, or by
 * function name where no id is given. An answer is a series of candidate chunks under one response
 * id, and usage arrives with the finish reason in the last. The signature that the writer puts on
 * its first call is what the check demands back.
 */
import type { SeenMessage } from "../script";
import { type AnswerWriter, freshId, type Json, parsed, textsIn, type WireForm } from "./form";

/**
 * Other stops go out as given, including the default "STOP".
 */
const FINISH_REASONS: Record<string, string> = { length: "MAX_TOKENS", content_filter: "SAFETY" };

export const google: WireForm = {
  protocol: "google",
  fits: (path) => path.endsWith(":streamGenerateContent"),
  key: (headers) => headers["x-goog-api-key"] ?? "",

  read(body, path) {
    return {
      model: /models\/([^:]+):/.exec(path)?.[1] ?? "",
      system: (body.systemInstruction?.parts ?? []).map((part: Json) => part.text).join("\n\n"),
      tools: (body.tools ?? []).flatMap((tool: Json) =>
        (tool.functionDeclarations ?? []).map((declaration: Json) => declaration.name),
      ),
      messages: turns(body.contents ?? []).map((content): SeenMessage => {
        // Thought parts have a `text` like ordinary ones, so they are filtered out of the text and
        // collected as reasoning instead.
        const parts: Json[] = content.parts ?? [];
        return {
          role: content.role === "model" ? "assistant" : "user",
          text: textsIn(parts.filter((part) => !part.thought)).join(""),
          texts: textsIn(parts.filter((part) => !part.thought)),
          reasoning: parts.map((part) => (part.thought ? part.text : "")).join(""),
          calls: parts
            .filter((part) => part.functionCall)
            .map(({ functionCall: call }) => ({
              id: call.id ?? call.name,
              name: call.name,
              input: call.args,
            })),
          results: parts
            .filter((part) => part.functionResponse)
            .map(({ functionResponse: result }) => ({
              id: result.id ?? result.name,
              text: String(result.response?.content ?? JSON.stringify(result.response)),
            })),
          media: parts.filter((part) => part.inlineData).map((part) => part.inlineData.mimeType),
        };
      }),
    };
  },

  check(body, problems) {
    problems.fields(
      "body",
      body,
      "contents systemInstruction generationConfig tools toolConfig safetySettings",
    );
    problems.fields(
      "generationConfig",
      body.generationConfig,
      "maxOutputTokens temperature topP topK stopSequences thinkingConfig responseMimeType responseSchema seed",
    );
    (body.contents ?? []).forEach((content: Json, index: number) => {
      const where = `contents[${index}]`;
      problems.fields(where, content, "role parts");
      if (!content.parts?.length) problems.add(`${where}.parts: must not be empty`);
      // Starts anew for each content. Only the calls up to the first signed one are noted, so
      // signed, unsigned passes, while unsigned, signed brings one problem.
      let signed = false;
      for (const part of content.parts ?? []) {
        problems.fields(
          where,
          part,
          "text thought thoughtSignature functionCall functionResponse inlineData",
        );
        // Tests for the field, not its value, so that a part with an empty text is noted and a
        // part with a function call alone is left out.
        if ("text" in part) problems.text(where, part.text);
        if (part.inlineData?.mimeType.startsWith("image/"))
          problems.image(where, part.inlineData.mimeType, part.inlineData.data);
        if (part.functionCall) {
          signed ||= Boolean(part.thoughtSignature);
          if (!signed)
            problems.add(`${where}: Function call is missing a thought_signature in functionCall parts.`);
        }
      }
    });
    // The empty path leaves the model name empty, which doesn't matter since only the messages are
    // used.
    problems.conversation(this.read(body, "").messages);
  },

  refusal: (status, message, type = "INVALID_ARGUMENT") => ({
    error: { code: status, message, status: type },
  }),

  answer(send, model): AnswerWriter {
    const responseId = freshId("");
    // `more` lands beside the candidates, as usage does, while `candidate` lands inside the single
    // candidate, as the finish reason does.
    const chunk = (parts: Json[], more: object = {}, candidate: object = {}) =>
      send({
        candidates: [{ content: { role: "model", parts }, index: 0, ...candidate }],
        modelVersion: model,
        responseId,
        ...more,
      });
    let signed = false;
    return {
      // Nothing to send yet: the role is in every chunk, and the token counts wait for `end`.
      start() {},
      text: (piece) => chunk([{ text: piece }]),
      reasoning: (piece) => chunk([{ text: piece, thought: true }]),
      call(id, name, pieces) {
        // one signature for all calls of an answer, on the first
        const signature = signed ? {} : { thoughtSignature: freshId("ths") };
        signed = true;
        // Arguments go out as one object, so the pieces are joined before parsing: `{"a"` and
        // `:1}` become an object with a set to 1.
        chunk([{ functionCall: { id, name, args: parsed(pieces.join("")) }, ...signature }]);
      },
      error: (message, type = "INTERNAL") => send({ error: { code: 500, message, status: type } }),
      end(stop = "STOP", usage) {
        const finishReason = FINISH_REASONS[stop] ?? stop;
        // The closing chunk has an empty text part, so a client receives a part without content
        // here along with the finish reason and usage.
        chunk(
          [{ text: "" }],
          {
            usageMetadata: {
              promptTokenCount: usage.input,
              cachedContentTokenCount: usage.cached,
              candidatesTokenCount: usage.output,
              totalTokenCount: usage.input + usage.output,
            },
          },
          { finishReason },
        );
      },
    };
  },
};

/** What the user says right after results of functions belongs to the same turn. */
function turns(contents: Json[]): Json[] {
  // Filled with the original contents or newly made ones, so the request body itself stays
  // unchanged for the other checks.
  const joined: Json[] = [];
  for (const content of contents) {
    const before = joined.at(-1);
    if (
      before?.role === "user" &&
      content.role === "user" &&
      before.parts.every((part: Json) => part.functionResponse)
    )
      joined[joined.length - 1] = { role: "user", parts: [...before.parts, ...content.parts] };
    else joined.push(content);
  }
  // Results, then text, become one turn. A further user text stays separate, because the joined
  // turn no longer consists of results alone, and the conversation rules then note two user turns
  // in a row.
  return joined;
}

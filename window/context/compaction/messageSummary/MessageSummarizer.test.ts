// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ContentBlock, LLMRequestPayload } from "../../../../contract";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import { answerModel, testPreset } from "../../testing/answerModel";
import { openFakeHost } from "../../testing/openFakeHost";
import { chatOf, said, used } from "../../testing/replies";
import { MessageSummarizer } from "./MessageSummarizer";

const picture = { type: "image", source: { type: "base64", media_type: "image/png", data: "AAAA" } };
/**
 * The reply mixes text, a tool result with a picture, and a failed call. The last text is repeated
 * 60 times, 660 characters in all, so that the reply isn't taken as its own summary.
 */
const reply = chatOf("Look", [
  said("I look."),
  used("1", "Read", { args: { file_path: "a.png" }, raw: [picture] }),
  used("2", "Bash", { args: { command: "x".repeat(60) }, error: "Exit 1" }),
  said("It is red. ".repeat(60)),
])[1];

/**
 * The fake model has to be in place before the summary is requested. It records each request, so a
 * test can check what was sent, or that nothing was.
 */
function summarize(message = reply, visionEnabled = false, answer: { error: string } | string = "Red") {
  const requests: LLMRequestPayload[] = [];
  answerModel(openFakeHost(createFakeTransport()), (_, request) => {
    requests.push(request);
    return answer;
  });
  const modelPreset = testPreset({ visionEnabled });
  const result = MessageSummarizer.summarizeMessage({ message, modelPreset });
  return result.then(({ success, summary }) => ({ success, summary, requests }));
}

// The empty list of requests proves that no model was asked.
it("takes a short message as its own summary", async () => {
  const { requests, summary } = await summarize(chatOf("Paint it")[0]);
  expect(requests).toEqual([]);
  expect(summary).toMatchObject({ text: "Paint it", modelUsed: "none (too short)", status: "complete" });
});

it("drops the headings that say nothing, and tells of a failure", async () => {
  // The last heading is in lower case with a space before its colon, and must be dropped all the
  // same.
  const answer = "FILES: a.png\nACTIONS: none\nOUTCOME: Red\ndecision : None";
  expect(await summarize(reply, false, answer)).toMatchObject({
    success: true,
    summary: { text: "FILES: a.png\nOUTCOME: Red", modelUsed: "m", status: "complete" },
  });
  expect(await summarize(reply, false, { error: "No credit" })).toMatchObject({
    success: false,
    summary: { text: "", status: "failed", error: "No credit" },
  });
});

it("shows the pictures of a reply only to a model that can see", async () => {
  // The first message of a request is the system prompt, so the content to check is in the second.
  const contentFor = async (canSee: boolean) =>
    (await summarize(reply, canSee)).requests[0].messages[1].content as ContentBlock[];
  const [text, ...none] = await contentFor(false);
  expect(none).toEqual([]);
  // The command has 60 characters, of which 50 are shown before the dots.
  const tools = `TOOLS USED:\n- Read: a.png\n- Bash: ${"x".repeat(50)}... [FAILED]\n\nRESPONSE:\n`;
  expect(text).toMatchObject({ text: expect.stringContaining(tools) });
  // The picture's data mustn't slip into the text either.
  expect(JSON.stringify(text)).not.toContain("AAAA");

  const blocks = await contentFor(true);
  expect(blocks.map(({ type }) => type)).toEqual(["text", "image", "text"]);
  expect(blocks[0]).toMatchObject({ text: expect.stringContaining(`${tools}I look.`) });
  expect(blocks[1]).toMatchObject({ source: picture.source });
});

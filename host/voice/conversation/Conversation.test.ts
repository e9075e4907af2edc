/*
 * Checks in which order a Conversation takes up input and what text it passes on, using a scripted
 * model and a recogniser that never finishes.
 */
import { expect, it } from "vitest";
import type { ModelPreset } from "../../../contract";
import type { ModelPart } from "../../models/modelCall";
import { withThoughtsApart } from "../../models/withThoughtsApart";
import { bytesOfPcm, tone } from "../speech/pcm";
import { Conversation } from "./Conversation";

/**
 * The model's answer is held back until `answered` resolves, then arrives in the given pieces.
 * `heard` and `said` collect what the conversation reports.
 */
function talk(answered: Promise<void> = Promise.resolve(), answer = ["Yes."]) {
  const [heard, said]: string[][] = [[], []];
  async function* answerParts() {
    await answered;
    for (const text of answer) yield { type: "text", text } as ModelPart;
    yield { type: "finish" } as ModelPart;
  }
  const conversation = new Conversation({
    callModel: () => withThoughtsApart(answerParts()),
    speech: {
      status: () => ({ canListen: true, canSpeak: false }),
      transcribe: () => new Promise(() => {}),
    } as never,
    preset: {} as ModelPreset,
    prompt: () => "",
    tools: () => [],
    voice: () => undefined,
    tell: {
      partial() {},
      heard: (text) => heard.push(text),
      delta: (text) => said.push(text),
      audio() {},
      done() {},
      error() {},
    },
  });
  return { conversation, heard, said };
}

it("says what it has to say by itself only after the answer that is under way", async () => {
  let answer = () => {};
  const { conversation, heard, said } = talk(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  conversation.submitText("Well?");
  // Once the words are heard, the answer is under way but still held back, so the saying has to
  // queue behind it.
  await expect.poll(() => heard).toEqual(["Well?"]);
  conversation.say("By the way.");
  answer();
  await expect.poll(() => said).toEqual(["Yes.", "By the way."]);
});

it("keeps to itself what the model thinks before it answers", async () => {
  // The tags are split across pieces, so they can't be recognised piece by piece. The "<b>" in the
  // answer must survive.
  const { conversation, said } = talk(undefined, ["<thi", "nk>Hm. <b></thi", "nk>\n", "\nYes, ", "<b>."]);
  conversation.submitText("Well?");
  await expect.poll(() => said.join("")).toBe("Yes, <b>.");
});

it("takes a typed message while a recogniser hangs", async () => {
  const { conversation, heard } = talk();
  conversation.appendAudio(bytesOfPcm(tone(500)).toString("base64"));
  conversation.commit();
  conversation.submitText("Typed");
  // The hanging transcription is given up only two seconds after the typed message interrupts it,
  // which is longer than a poll waits by default.
  await expect.poll(() => heard, { timeout: 10_000 }).toEqual(["Typed"]);
});

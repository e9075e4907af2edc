import { expect, it } from "vitest";
import type { ModelPreset } from "../../../contract";
import { bytesOfPcm, tone } from "../speech/pcm";
import { Conversation } from "./Conversation";

it("takes a typed message while a recogniser hangs", async () => {
  const heard: string[] = [];
  const conversation = new Conversation({
    callModel: async function* () {
      yield { type: "text", text: "Yes." };
      yield { type: "finish" };
    } as never,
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
      delta() {},
      audio() {},
      done() {},
      error() {},
    },
  });
  conversation.appendAudio(bytesOfPcm(tone(500)).toString("base64"));
  conversation.commit();
  conversation.submitText("Typed");
  await expect.poll(() => heard, { timeout: 10_000 }).toEqual(["Typed"]);
});

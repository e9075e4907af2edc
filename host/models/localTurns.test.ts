/*
 * Runs `createLocalTurns` with a fake model that hangs until it is aborted or, once `isFast` is
 * set, finishes at once. One title goes through the whole cycle: started, stopped by two chats,
 * held back until both have ended, then asked for again.
 */
import { expect, it, vi } from "vitest";
import type { ModelPreset } from "../../contract";
import { createLocalTurns } from "./localTurns";
import type { ModelCall } from "./modelCall";

it("puts a title aside while a chat works with its local server, and writes it afterwards", async () => {
  const asked: AbortSignal[] = [];
  let isFast = false;
  const { begin, callModel } = createLocalTurns(async function* ({ signal }) {
    asked.push(signal);
    yield { type: "text", text: "Ti" };
    if (!isFast) await new Promise((resolve) => signal.addEventListener("abort", resolve));
    else yield { type: "text", text: "tle" };
  });
  const at = (apiEndpoint: string) => ({ preset: { apiEndpoint } as ModelPreset, givesWay: true });
  const read = async (call: Partial<ModelCall>) => {
    let text = "";
    const whole = {
      messages: [],
      tools: [],
      signal: new AbortController().signal,
      ...call,
    } as unknown as ModelCall;
    for await (const part of callModel(whole)) if (part.type === "text") text += part.text;
    return text;
  };
  const title = read(at("http://localhost:8080/v1"));
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  // Both spellings lead to port 8080, so two chats count there.
  const ends = [begin("http://127.0.0.1:8080/v1"), begin("http://localhost:8080")];
  expect(asked[0].aborted).toBe(true);
  isFast = true;
  expect(await read(at("https://models.example/v1"))).toBe("Title");
  ends[0]();
  // Gives the woken title time to see that one chat is still working.
  await new Promise(setImmediate);
  expect(asked).toHaveLength(2);
  ends[1]();
  // The "Ti" of the stopped attempt must not appear twice.
  expect(await title).toBe("Title");
});

// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { LLMResponseEvent } from "../../../../contract";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import { answerModel, testPreset } from "../../testing/answerModel";
import { openFakeHost } from "../../testing/openFakeHost";
import { callCompactionModel } from "./callCompactionModel";
import { chooseCompactionModel } from "./chooseCompactionModel";
import { dropEmptySummarySections, stripCodeChangesTables } from "./cleanSummary";

let host: ReturnType<typeof openFakeHost>;
beforeEach(() => {
  vi.useFakeTimers();
  host = openFakeHost(createFakeTransport());
});
afterEach(() => vi.useRealTimers());

const preset = testPreset();
/**
 * A failure becomes its message, so tests can compare results and errors as strings. It also keeps
 * a rejection handled while the fake clock moves on.
 */
const ask = (more: Partial<Parameters<typeof callCompactionModel>[0]> = {}) =>
  callCompactionModel({ prompt: "Talk", systemPrompt: "Sum up", preset, path: "compact", ...more }).catch(
    (error: Error) => error.message,
  );

it("tries a lost connection again, and halves the room for the answer", async () => {
  let failures = 2;
  const requests: (number | undefined)[] = [];
  answerModel(host, (_, { modelPreset, disableTools }) => {
    // The limit is recorded only if tools are disabled, so the last expectation checks both
    // settings at once.
    requests.push(disableTools ? modelPreset.max_completion_tokens : undefined);
    return failures-- > 0 ? { error: "socket hang up" } : "<think>Hm.</think>Summary";
  });
  const answer = ask();
  // The pauses of 2 s and 4 s add up to 6 s. At 5.9 s the third request hasn't been sent yet, and
  // 200 ms later it has.
  await vi.advanceTimersByTimeAsync(5900);
  expect(requests).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(200);
  expect(await answer).toBe("Summary");
  expect(requests).toEqual([5000, 5000, 5000]);
});

// None of these errors matches a retry pattern, so each answer is final and 10 ms on the clock are
// enough.
it.each<[Omit<LLMResponseEvent, "id">, string]>([
  [{ error: { message: "Error 400 no" } }, "Error 400 no"],
  [{ done: true }, "Invalid or empty response from compaction model"],
  [
    { done: true, usage: { finish_reason: "max_tokens" } },
    "Compaction summary truncated by provider (finish_reason=max_tokens)",
  ],
])("refuses an answer that is none: %j", async (event, cause) => {
  answerModel(host, () => event);
  const answer = ask();
  await vi.advanceTimersByTimeAsync(10);
  expect(await answer).toBe(cause);
});

it("gives up a request that says nothing, and all of them after five minutes", async () => {
  // No answer is set up for the model, so each request stays silent until a limit ends it.
  const answer = ask();
  await vi.advanceTimersByTimeAsync(119_000);
  const { id } = host.callsOf("llm:request")[0][0] as { id: string };
  expect(host.callsOf("llm:abort")).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(host.callsOf("llm:abort")).toEqual([[id]]);
  // The clock now stands at 320 s. The second attempt ran from 122 s to 242 s, and the third began
  // at 246 s and was ended by the total limit at 300 s, hence the 54 s in the message.
  await vi.advanceTimersByTimeAsync(200_000);
  expect(await answer).toBe("Compaction exceeded total budget of 300s (elapsed 54s)");
  expect(host.callsOf("llm:request")).toHaveLength(3);
});

it("sends nothing that the summariser can't read", async () => {
  expect(await ask({ prompt: "x".repeat(400_000) })).toMatch(/^\[SummarizerOverflow\] \(compact\).* 90000$/);
  // The smaller of budget and model window counts, so a budget of 1 makes even this short prompt
  // too long.
  expect(await ask({ budget: 1 })).toMatch(/exceeds usable window 1$/);
  expect(host.callsOf("llm:request")).toEqual([]);
});

it("chooses the helper, unless the main model reads more or runs on this machine", () => {
  const small = testPreset({ model: "small", max_tokens: 50_000 });
  const large = testPreset({ model: "large" });
  // The local model has the smallest window here, so choosing it shows that the rule for local
  // models outranks size. Its endpoint alone marks it as local, since the list of providers is
  // empty.
  const local = testPreset({ model: "local", max_tokens: 20_000, apiEndpoint: "http://localhost:1/v1" });
  const choose = (
    ...models: Parameters<typeof chooseCompactionModel> extends [infer A, infer B, ...unknown[]]
      ? [A, B]
      : never
  ) => chooseCompactionModel(...models, [])?.model;
  // The helper comes first and the main model second. In the third pair both windows are equal,
  // and the helper stays.
  expect([choose(small, large), choose(large, small), choose(large, preset), choose(large, local)]).toEqual([
    "large",
    "large",
    "large",
    "local",
  ]);
  expect([choose(null, small), choose(small, null), choose(null, null)]).toEqual([
    "small",
    "small",
    undefined,
  ]);
});

it("takes out what says nothing or is kept elsewhere", () => {
  expect(
    dropEmptySummarySections("Hi\n\n## A\nNone\n\n## B\n- Must: none\n\n- Not: None\n\n## C\nSo.\n"),
  ).toBe("Hi\n\n## C\nSo.");
  const table = "| File | Why |\n|:--|---|\n| `a.ts` | x |\n";
  // The same table stays in section B, since only CODE CHANGES is searched for file tables.
  expect(stripCodeChangesTables(`## CODE CHANGES\nBefore.\n${table}\nAfter.\n\n## B\n${table}`)).toBe(
    `## CODE CHANGES\nBefore.\nAfter.\n\n## B\n${table.trim()}`,
  );
  expect(stripCodeChangesTables(`## CODE CHANGES\n${table}\n## B\nb`)).toBe("## B\nb");
  // This table names no files, so it holds information that the file list wouldn't have.
  expect(stripCodeChangesTables("## CODE CHANGES\n| Option | Cost |\n| a | 1 |")).toContain("| a | 1 |");
});

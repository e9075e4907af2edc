// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { diagramHash } from "./diagramRecords";
import { extractDiagramFromReply, repairDiagram } from "./repairDiagram";

/**
 * Mocks are moved above the imports, so the object they share has to be hoisted with them. Each
 * test refills `answers`, and each request takes the first one.
 */
const model = vi.hoisted(() => ({ answers: [] as string[] }));
vi.mock("../../context", () => ({
  PromptBuilder: { buildMermaidFixMessages: (failed: unknown) => [{ role: "user", content: failed }] },
  // An empty list reports an error as soon as a listener is added, which stands for a request that
  // fails.
  startLLMRequest: async () => ({
    onError: (report: (error: string) => void) => model.answers.length === 0 && report("no answer"),
    response: async () => ({ text: model.answers.shift() ?? "" }),
  }),
}));
// The first word of a text decides whether it can be drawn, and so when the repair ends.
vi.mock("./drawDiagram", () => ({
  drawDiagram: async (text: string) =>
    text.startsWith("good") ? { svg: "<svg/>" } : { error: `not ${text}` },
}));

it("names a text shortly", () => {
  // The codes 97, 98 and 99 give 97, 3105 and 96354, which is 22ci in base 36.
  expect(diagramHash("abc")).toBe("mermaid_22ci");
});

it.each([
  "Here it is:\n```mermaid\ngraph LR\nA-->B\n```\nDone.",
  "``` Mermaid\ngraph LR\nA-->B```",
  "`graph LR\nA-->B`",
  "mermaid\ngraph LR\nA-->B",
])("finds the diagram in %j", (reply) => {
  expect(extractDiagramFromReply(reply)).toBe("graph LR\nA-->B");
});

const repair = (onAttempt = (_: number) => {}) =>
  repairDiagram({ text: "broken", error: "why" }, "dark", {} as never, onAttempt);

it("asks until the diagram can be drawn", async () => {
  model.answers = ["bad 1", "good 2", "good 3"];
  const attempts: number[] = [];
  expect(await repair((attempt) => attempts.push(attempt))).toBe("good 2");
  expect(attempts).toEqual([1, 2]);
});

it("ends with the last text after three failures, and with nothing without a model", async () => {
  // The third answer is the last one asked for, so "good 4" is never reached.
  model.answers = ["bad 1", "bad 2", "bad 3", "good 4"];
  expect(await repair()).toBe("bad 3");
  model.answers = [];
  expect(await repair()).toBeUndefined();
});

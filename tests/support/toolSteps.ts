import { randomUUID } from "node:crypto";
import type { ScriptedProvider, SeenRequest } from "./provider";

/** A call, or what makes it from the results so far. */
export type Step = [
  tool: string,
  input?: Record<string, unknown> | ((results: string[]) => Record<string, unknown>),
];

/** The reference on the line of a snapshot that holds this text; of several such lines, the nth. */
export const referenceTo = (snapshot: string, text: string, nth = 0): string | undefined =>
  snapshot
    .split("\n")
    .filter((line) => line.includes(text))
    [nth]?.match(/\[(e\d+)\]/)?.[1];

/**
 * Has the model make these calls one after the other when it's sent `prompt`. `end` gives what it read of each,
 * and its last request.
 */
export function scriptSteps(provider: ScriptedProvider, steps: Step[]) {
  const prompt = `Task ${randomUUID()}`;
  const results: string[] = [];
  let isOver = false;
  let made = 0;
  const end = new Promise<{ results: string[]; request: SeenRequest }>((resolve) =>
    provider.whenever(
      ({ tools, messages }) =>
        !isOver && tools.length > 0 && messages.some(({ text }) => text.includes(prompt)),
      (request) => {
        if (made > 0) results.push(request.messages.flatMap(({ results }) => results).at(-1)?.text ?? "");
        const [call, input = {}] = steps[made++] ?? [];
        if (call) return [{ call, input: typeof input === "function" ? input(results) : input }];
        isOver = true;
        resolve({ results, request });
        return [`Finished ${prompt}`];
      },
    ),
  );
  return { prompt, end };
}

/** A command that runs until the test makes this file in the project. */
export const waitsForFile = (name: string): string => `until [ -e ${name} ]; do sleep 0.05; done`;

import type { Part, ScriptedProvider, SeenRequest } from "./provider";

interface Place {
  offset: number;
  column: number;
}

export interface Reading {
  /** as often as the model asked for a part of a file */
  reads: number;
  /** the files whose text it has seen to the end */
  finished(): string[];
  /** the lines of one that it has seen whole, by number */
  seen(file: string): Map<number, string>;
}

export interface ReadingOptions {
  /** how many files it asks for at once, in one call or side by side */
  together?(): number;
  inOneCall?(): boolean;
  /** what it does between two reads */
  between?(): Part[];
}

const LINE = /^ *(\d+)\t(.*)$/;
const REST = /go on with offset (\d+)(?: and column (\d+))?\.\]$/;

/**
 * A model that reads files from the first line to the last and does as it is told at each cut. It has nothing
 * but its requests, so it stops where one no longer holds its task.
 */
export function readPatiently(
  provider: ScriptedProvider,
  task: string,
  files: string[],
  { together = () => 1, inOneCall = () => false, between = () => [] }: ReadingOptions = {},
): Reading {
  const left = new Map<string, Place>(files.map((file) => [file, { offset: 1, column: 1 }]));
  const lines = new Map<string, Map<number, string>>(files.map((file) => [file, new Map()]));
  const reading: Reading = {
    reads: 0,
    finished: () => files.filter((file) => !left.has(file)),
    seen: (file) => lines.get(file) as Map<number, string>,
  };

  const take = (file: string, text: string) => {
    const place = left.get(file) as Place;
    const known = reading.seen(file);
    for (const line of text.split("\n")) {
      const [, number, words] = LINE.exec(line) ?? [];
      if (!number) continue;
      const isSameLine = Number(number) === place.offset && place.column > 1;
      known.set(Number(number), (isSameLine ? (known.get(Number(number)) ?? "") : "") + words);
    }
    const [, offset, column = 1] = REST.exec(text) ?? [];
    if (offset) left.set(file, { offset: Number(offset), column: Number(column) });
    else if (/^ *\d+\t/.test(text)) left.delete(file);
  };

  const answer = (request: SeenRequest): Part[] => {
    const calls = new Map(request.messages.at(-2)?.calls.map((call) => [call.id, call]));
    for (const { id, text } of request.messages.at(-1)?.results ?? []) {
      const { name, input } = calls.get(id) ?? {};
      const names = name === "Read" ? [(input as { file_path: string | string[] }).file_path].flat() : [];
      const parts = names.length > 1 ? text.split(/^=== .* ===$/m).slice(1) : [text];
      for (const [index, name] of names.entries()) take(name, (parts[index] ?? "").replace(/^\n|\n$/g, ""));
    }
    if (!left.size) return ["I have read them all."];
    const next = [...left].slice(0, together());
    const isFresh = next.every(([, { offset, column }]) => offset + column === 2);
    const groups = isFresh && inOneCall() ? [next] : next.map((one) => [one]);
    return [
      ...between(),
      ...groups.map((group): Part => {
        const names = group.map(([file]) => file);
        reading.reads += names.length;
        const [[, place]] = group;
        return { call: "Read", input: { file_path: names.length > 1 ? names : names[0], ...place } };
      }),
    ];
  };

  provider.whenever(
    ({ tools, messages }) => tools.length > 0 && messages.some(({ text }) => text.includes(task)),
    answer,
  );
  return reading;
}

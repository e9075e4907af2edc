import { runGit } from "./runGit";

/** Reads the committed content of several files, named like `HEAD:src/a.txt`, with one command. */
export async function readCommitted(root: string, names: readonly string[]): Promise<(Buffer | null)[]> {
  const chunks: Buffer[] = [];
  await runGit("unasked", root, ["cat-file", "--batch"], {
    input: names.map((name) => `${name}\n`).join(""),
    take: (chunk) => void chunks.push(chunk),
  });
  const output = Buffer.concat(chunks);
  let place = 0;
  return names.map(() => {
    const lineEnd = output.indexOf("\n", place);
    const [, type, size] = / (\w+) (\d+)$/.exec(output.toString("latin1", place, lineEnd)) ?? [];
    const begin = lineEnd + 1;
    place = begin + (type ? Number(size) + 1 : 0);
    return type === "blob" ? output.subarray(begin, place - 1) : null;
  });
}

import { runGit } from "./runGit";

/**
 * Reads the committed content of several files with one git command. Each name looks like `HEAD:src/a.txt`. The result
 * is null for a file that doesn't exist.
 */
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

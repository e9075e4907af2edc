import { type FileHandle, open } from "node:fs/promises";
import { stripVTControlCharacters } from "node:util";
import type { TestOutcome } from "../../../contract";

export interface Printed {
  counts?: { passed: number; total: number };
  perTestResults?: TestOutcome[];
  /** the whole output, or its start and end if it's long */
  rawOutput: string;
}

const KEPT = 20_000;
const GAP = "\n[…]\n";
const BLOCK_START = "===VANTRE_TEST_RESULTS===";
const BLOCK_END = "===END_TEST_RESULTS===";
const LONGEST_BLOCK = 1024 * 1024;
const LONGEST_ERROR = 500;
const PIECE = 256 * 1024;
/**
 * The output is searched in pieces. They overlap by this many bytes, so that a line on the border between two pieces is
 * found.
 */
const OVERLAP = 256;

/**
 * Reads the results of a test run from the file with the test script's output. The script prints a line such as "tests
 * passed 3 out of 4". It can also print the result of each test, between `BLOCK_START` and `BLOCK_END`. Both are
 * searched for from the end, since the output can be very large.
 */
export async function readPrinted(path: string): Promise<Printed> {
  const file = await open(path).catch(() => null);
  if (!file) return { rawOutput: "" };
  try {
    const { size } = await file.stat();
    const read = async (from: number, length: number) => {
      const buffer = Buffer.allocUnsafe(Math.min(length, size - from));
      const { bytesRead } = await file.read({ buffer, position: from });
      return plain(buffer.subarray(0, bytesRead));
    };
    const { counts, blockAt } = await searchFromEnd(file, size);
    const half = (KEPT - GAP.length) >> 1;
    return {
      counts,
      perTestResults: blockAt === undefined ? undefined : readBlock(await read(blockAt, LONGEST_BLOCK)),
      rawOutput:
        size <= KEPT ? await read(0, size) : (await read(0, half)) + GAP + (await read(size - half, half)),
    };
  } finally {
    await file.close();
  }
}

const plain = (bytes: Buffer): string => stripVTControlCharacters(bytes.toString()).replaceAll("\r", "");

async function searchFromEnd(file: FileHandle, size: number) {
  const buffer = Buffer.allocUnsafe(Math.min(size, PIECE + OVERLAP));
  let counts: Printed["counts"];
  let blockAt: number | undefined;
  for (let end = size; end > 0 && (!counts || blockAt === undefined); end -= PIECE) {
    const position = Math.max(0, end - PIECE);
    const { bytesRead } = await file.read({
      buffer,
      position,
      length: Math.min(size, end + OVERLAP) - position,
    });
    const piece = buffer.subarray(0, bytesRead);
    if (!counts && piece.includes("tests passed")) {
      const last = [...plain(piece).matchAll(/tests passed (\d+) out of (\d+)/g)].at(-1);
      if (last) counts = { passed: Number(last[1]), total: Number(last[2]) };
    }
    const at = blockAt === undefined ? piece.lastIndexOf(BLOCK_START) : -1;
    if (at >= 0) blockAt = position + at;
  }
  return { counts, blockAt };
}

function readBlock(text: string): TestOutcome[] {
  return text
    .split(BLOCK_END, 1)[0]
    .split("\n")
    .flatMap((line): TestOutcome[] => {
      const [, status, rest] = line.trim().match(/^(PASS|FAIL): *(.*)$/) ?? [];
      if (status !== "FAIL") return status ? [{ name: rest, status: "PASS" }] : [];
      const [name, ...error] = rest.split(" | ");
      return [
        { name, status, ...(error.length > 0 && { error: error.join(" | ").slice(0, LONGEST_ERROR) }) },
      ];
    });
}

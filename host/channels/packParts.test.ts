/*
 * Checks that `packParts` puts the bytes of `Ready` values where their marks stood, by unpacking
 * the joined parts again.
 */
import { expect, it } from "vitest";
import { unpackFrame } from "../../contract/wire";
import { packParts, Ready } from "./packParts";

it("brings each ready value to its own place in an answer", () => {
  const [one, two, three] = ["one\n", "two\n", "three\n"].map((line) => Buffer.from(line));
  const value = { both: new Ready([one, two], "bytes"), between: "text", last: new Ready([three], "bytes") };
  // "end" follows the last `Ready`, so the bytes after the final mark are checked too.
  const frame = Buffer.concat(packParts({ kind: "answer", id: 1, value: [value, "end"] }));
  const both = Buffer.from("one\ntwo\n");
  expect(unpackFrame(frame)).toMatchObject({ value: [{ both, between: "text", last: three }, "end"] });
});

/*
 * Puts a recorder in place of the socket, which joins pieces until `fin`, and checks that both
 * frames are whole and in order once the close arrives.
 */
import { randomBytes } from "node:crypto";
import { expect, it } from "vitest";
import { pageWire } from "./pageWire";

it("lets nothing overtake or enter a frame that goes out in pieces, not even the end", async () => {
  const frames: Buffer[] = [];
  let begun: Uint8Array[] = [];
  // Makes five pieces: one of 10 bytes, four for the 3,500,000 bytes, and none for the empty part,
  // so `fin` must fall on the fourth large piece.
  const large = [randomBytes(10), randomBytes(3_500_000), randomBytes(0)];
  const small = Buffer.from("next");
  await new Promise((closed) => {
    const send = (piece: Uint8Array, { fin }: { fin: boolean }) => {
      begun.push(piece);
      if (!fin) return;
      frames.push(Buffer.concat(begun));
      begun = [];
    };
    const wire = pageWire({ send, close: closed } as never);
    wire.send(large);
    expect(frames).toHaveLength(0);
    wire.send([small]);
    wire.close(1000, "");
  });
  expect(frames).toHaveLength(2);
  expect(frames[0].equals(Buffer.concat(large))).toBe(true);
  expect(frames[1]).toEqual(small);
});

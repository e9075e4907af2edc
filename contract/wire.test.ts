/*
 * Sends texts through `packFrame` and `unpackFrame` and checks that a leading byte order mark
 * survives, even before an empty text.
 */
import { expect, it } from "vitest";
import { packFrame, unpackFrame, wholeText } from "./wire";

it.each(["", "short", "x".repeat(1000)])(
  "brings a byte order mark along with a text of any length",
  (text) => {
    const value = { content: wholeText(`\uFEFF${text}`) };
    expect(unpackFrame(packFrame({ kind: "answer", id: 1, value }))).toMatchObject({
      value: { content: `\uFEFF${text}` },
    });
  },
);

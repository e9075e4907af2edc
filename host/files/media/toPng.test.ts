/*
 * Writes one-pixel pictures to a temporary folder, converts them with `toPng` and draws the result
 * to see whether the pixel is still red.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createCanvas, loadImage } from "@napi-rs/canvas";
import UTIF from "utif2";
import { expect, it } from "vitest";
import { toPng } from "./toPng";

const RED = [255, 0, 0, 255];
const PICTURES = {
  bmp: Buffer.from("Qk0eAAAAAAAAABoAAAAMAAAAAQABAAEAGAAAAP8A", "base64"),
  tiff: Buffer.from(UTIF.encodeImage(new Uint8Array(RED), 1, 1)),
};

// The kind also serves as the file's name, which therefore has no ending.
it.each(Object.entries(PICTURES))("makes a PNG of a %s picture", async (kind, bytes) => {
  const folder = await mkdtemp(join(tmpdir(), "vantre-picture-"));
  await writeFile(join(folder, kind), bytes);
  // The folder is removed even if the conversion fails.
  const png = await toPng(join(folder, kind)).finally(() => rm(folder, { recursive: true }));
  const context = createCanvas(1, 1).getContext("2d");
  context.drawImage(await loadImage(png), 0, 0);
  expect([...context.getImageData(0, 0, 1, 1).data]).toEqual(RED);
});

import { readFile } from "node:fs/promises";
import { createCanvas, ImageData, loadImage } from "@napi-rs/canvas";
import UTIF from "utif2";
import { PICTURE_TOO_LARGE } from "../../../contract";

/** A file of a few bytes can claim any size. */
const MOST_PIXELS = 100_000_000;

/** A BMP, or the first page of a TIFF, in a form that models and the window can read. */
export async function toPng(path: string): Promise<Uint8Array> {
  const bytes = await readFile(path);
  const picture = bytes.toString("latin1", 0, 2) === "BM" ? await readBmp(bytes) : readTiff(bytes);
  const canvas = createCanvas(picture.width, picture.height);
  const context = canvas.getContext("2d");
  if (picture instanceof ImageData) context.putImageData(picture, 0, 0);
  else context.drawImage(picture, 0, 0);
  return canvas.encode("png");
}

function checkSize(width: number, height: number): void {
  if (!(width * height <= MOST_PIXELS)) throw new Error(PICTURE_TOO_LARGE);
}

/** The library ends the whole process over a picture for which there is no memory. */
function readBmp(bytes: Buffer) {
  const isOld = bytes.readUInt32LE(14) === 12;
  if (isOld) checkSize(bytes.readUInt16LE(18), bytes.readUInt16LE(20));
  // The height is negative where the rows begin at the top.
  else checkSize(Math.abs(bytes.readInt32LE(18)), Math.abs(bytes.readInt32LE(22)));
  return loadImage(bytes);
}

function readTiff(bytes: Buffer): ImageData {
  const [page] = UTIF.decode(bytes);
  const [width, height] = [page.t256, page.t257].map((tag) => Number((tag as number[])[0]));
  checkSize(width, height);
  UTIF.decodeImage(bytes, page);
  return new ImageData(new Uint8ClampedArray(UTIF.toRGBA8(page)), width, height);
}

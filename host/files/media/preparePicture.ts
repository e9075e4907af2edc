import { readFile } from "node:fs/promises";
import { crc32 } from "node:zlib";
import { type Canvas, createCanvas, ImageData, loadImage } from "@napi-rs/canvas";
import { imageSize } from "image-size";
import UTIF from "utif2";
import type { PictureProblem } from "../../../contract";

export interface Picture {
  bytes: Uint8Array;
  type: "image/png" | "image/jpeg";
}

/** A file of a few bytes can claim any size, and the libraries end the whole process for want of memory. */
const MOST_PIXELS = 100_000_000;
/** px; models look no closer, and providers refuse long chats with larger pictures */
const LONG_SIDE = 2000;
/** A photo's PNG is many times as large as its JPEG, and all pictures of a chat travel with each request. */
const MOST_PNG_BYTES = 1024 ** 2;
const JPEG_QUALITY = 90;

const LOSSLESS = ["png", "gif", "bmp", "tiff"];

/** How the rest of a format is known to be there, where its decoder would leave a missing part blank. */
const IS_WHOLE: Record<string, (bytes: Buffer) => boolean> = {
  png: isWholePng,
  gif: (bytes) => /;\0*$/.test(bytes.toString("latin1", bytes.length - 64)),
  webp: (bytes) => bytes.readUInt32LE(4) + 8 <= bytes.length,
};

/** Its pixels and their end are there, and nothing has changed on the way. */
function isWholePng(bytes: Buffer): boolean {
  for (let at = 8; at + 12 <= bytes.length; ) {
    const end = at + 8 + bytes.readUInt32BE(at);
    const type = bytes.toString("latin1", at + 4, at + 8);
    if (type === "IEND") return true;
    if (end + 4 > bytes.length) return false;
    if (type === "IDAT" && crc32(bytes.subarray(at + 4, end)) !== bytes.readUInt32BE(end)) return false;
    at = end + 4;
  }
  return false;
}

/**
 * A picture of any usual format as every model takes it, and every browser draws it: upright, no larger than models
 * look, and a PNG or JPEG written here, so that no damage in the file gets to a provider.
 */
export async function preparePicture(source: string | Uint8Array): Promise<Picture | PictureProblem> {
  const bytes = typeof source === "string" ? await readFile(source) : Buffer.from(source);
  try {
    const { type = "", width, height } = sizeOf(bytes);
    if (!(width * height <= MOST_PIXELS)) return "too large";
    if (!(IS_WHOLE[type]?.(bytes) ?? true)) return "unreadable";
    const canvas = scaleDown(await decode(bytes, type));
    const isClear = isSeeThrough(canvas);
    // These have no transparency, so this is what a cut-off file left blank.
    if (isClear && (type === "jpg" || type === "bmp")) return "unreadable";
    return await encode(canvas, isClear || LOSSLESS.includes(type));
  } catch {
    return "unreadable";
  }
}

function sizeOf(bytes: Buffer): ReturnType<typeof imageSize> {
  const size = imageSize(bytes);
  // The oldest kind of BMP has a shorter head.
  if (size.type !== "bmp" || bytes.readUInt32LE(14) !== 12) return size;
  return { ...size, width: bytes.readUInt16LE(18), height: bytes.readUInt16LE(20) };
}

type Drawable = Awaited<ReturnType<typeof loadImage>> | Canvas;

async function decode(bytes: Buffer, type: string): Promise<Drawable> {
  if (type === "tiff") return readTiff(bytes);
  if (type === "heic" || type === "heif") return drawn(await readHeic(bytes));
  // turned as the camera was held
  return loadImage(bytes);
}

function drawn(pixels: ImageData): Canvas {
  const canvas = createCanvas(pixels.width, pixels.height);
  canvas.getContext("2d").putImageData(pixels, 0, 0);
  return canvas;
}

function readTiff(bytes: Buffer): Canvas {
  const [page] = UTIF.decode(bytes);
  UTIF.decodeImage(bytes, page);
  const pixels = new Uint8ClampedArray(UTIF.toRGBA8(page));
  const [orientation] = (page.t274 as number[] | undefined) ?? [];
  return turnUpright(drawn(new ImageData(pixels, page.width, page.height)), orientation);
}

/** By a file's number for how it lies: where its right and its lower edge point to. */
const TURNS: Record<number, [number, number, number, number] | undefined> = {
  2: [-1, 0, 0, 1],
  3: [-1, 0, 0, -1],
  4: [1, 0, 0, -1],
  5: [0, 1, 1, 0],
  6: [0, 1, -1, 0],
  7: [0, -1, -1, 0],
  8: [0, -1, 1, 0],
};

function turnUpright(picture: Canvas, orientation: number): Canvas {
  const turn = TURNS[orientation];
  if (!turn) return picture;
  const { width, height } = picture;
  const canvas = turn[0] ? createCanvas(width, height) : createCanvas(height, width);
  const context = canvas.getContext("2d");
  const [across, acrossDown, down, downDown] = turn;
  const left = across + down < 0 ? canvas.width : 0;
  const top = acrossDown + downDown < 0 ? canvas.height : 0;
  context.setTransform(across, acrossDown, down, downDown, left, top);
  context.drawImage(picture, 0, 0);
  return canvas;
}

async function readHeic(bytes: Buffer): Promise<ImageData> {
  const { default: libheif } = await import("libheif-js/wasm-bundle.js");
  const images = new libheif.HeifDecoder().decode(bytes);
  const image = images.find((one) => one.is_primary()) ?? images[0];
  const pixels = new ImageData(image.get_width(), image.get_height());
  await new Promise<void>((resolve, reject) =>
    image.display(pixels, (done) => (done ? resolve() : reject(new Error("The picture is damaged.")))),
  );
  return pixels;
}

function scaleDown(picture: Drawable): Canvas {
  const scale = Math.min(1, LONG_SIDE / Math.max(picture.width, picture.height));
  const [width, height] = [picture.width, picture.height].map((side) =>
    Math.max(1, Math.round(side * scale)),
  );
  const canvas = createCanvas(width, height);
  const context = canvas.getContext("2d");
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, 0, 0, width, height);
  return canvas;
}

function isSeeThrough(canvas: Canvas): boolean {
  const { data } = canvas.getContext("2d").getImageData(0, 0, canvas.width, canvas.height);
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] < 255) return true;
  return false;
}

async function encode(canvas: Canvas, isExact: boolean): Promise<Picture> {
  const png = isExact ? await canvas.encode("png") : undefined;
  if (png && png.length <= MOST_PNG_BYTES) return { bytes: png, type: "image/png" };
  const context = canvas.getContext("2d");
  context.globalCompositeOperation = "destination-over";
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  return { bytes: await canvas.encode("jpeg", JPEG_QUALITY), type: "image/jpeg" };
}

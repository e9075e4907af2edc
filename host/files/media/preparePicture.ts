import { readFile } from "node:fs/promises";
import { type Canvas, createCanvas, ImageData, loadImage } from "@napi-rs/canvas";
import { imageSize } from "image-size";
import UTIF from "utif2";
import type { PictureProblem } from "../../../contract";

export interface Picture {
  bytes: Uint8Array;
  type: "image/png" | "image/jpeg";
}

/** A larger picture is refused. Even a tiny file can claim to be huge, and decoding it would crash the process. */
const MOST_PIXELS = 100_000_000;
/**
 * The longest side that a picture may have, in px. Larger pictures are scaled down: models gain nothing from them, and
 * some providers refuse them.
 */
const LONG_SIDE = 2000;
/** A large picture is cut into pieces if its height is more than this many times its width. */
const LONG_SHAPE = 2.5;
/** How many px two neighbouring pieces share, so that each line of text is complete in one of them. */
const OVERLAP = 60;
/**
 * The most pieces into which a picture may be cut, since a message can't have more pictures. Vantre's window has the
 * same limit (`uploadLimits.ts`).
 */
const MOST_PIECES = 20;
/**
 * A larger PNG is converted to a JPEG, which is much smaller. Size matters, since each request to a model contains all
 * pictures of the chat.
 */
const MOST_PNG_BYTES = 1024 ** 2;
const JPEG_QUALITY = 90;

const LOSSLESS = ["png", "gif", "bmp", "tiff"];

/**
 * For each format, a check whether the file is complete. If the end of a file is missing, the decoder reports no error
 * and leaves that part of the picture blank.
 */
const IS_WHOLE: Record<string, (bytes: Buffer) => boolean> = {
  png: (bytes) => bytes.includes("IEND"),
  gif: hasFirstImage,
  webp: (bytes) => bytes.readUInt32LE(4) + 8 <= bytes.length,
  bmp: (bytes) => bytes.readUInt32LE(2) <= bytes.length,
};

/**
 * Whether a GIF's first image is complete. Only that one is used, so this ignores whatever follows it, such as bytes that
 * a program has added after the end.
 */
function hasFirstImage(bytes: Buffer): boolean {
  const colorsOf = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  let at = 13 + colorsOf(bytes[10]);
  for (;;) {
    const isImage = bytes[at] === 0x2c;
    if (!isImage && bytes[at] !== 0x21) return false;
    at += isImage ? 11 + colorsOf(bytes[at + 9]) : 2;
    // The data are in blocks that begin with their length. An empty block is the last.
    while (bytes[at]) at += bytes[at] + 1;
    if (isImage || at >= bytes.length) return at < bytes.length;
    at++;
  }
}

/**
 * Converts a picture to a PNG or JPEG that models accept. Even a PNG or JPEG is encoded again, so that no provider gets
 * a damaged file.
 *
 * A very tall picture is cut into pieces, since scaling would make its text too small.
 */
export async function preparePicture(source: string | Uint8Array): Promise<Picture[] | PictureProblem> {
  const bytes = typeof source === "string" ? await readFile(source) : Buffer.from(source);
  try {
    const { type = "", width, height } = imageSize(bytes);
    if (!(width * height <= MOST_PIXELS)) return "too large";
    if (!(IS_WHOLE[type]?.(bytes) ?? true)) return "unreadable";
    const pieces = cut(await decode(bytes, type));
    if (pieces.length > MOST_PIECES) return "too large";
    const pictures: Picture[] = [];
    for (const piece of pieces) {
      const canvas = scaleDown(piece);
      const isClear = isSeeThrough(canvas);
      // A JPEG has no transparency. If parts of the decoded picture are transparent, the file is incomplete.
      if (isClear && type === "jpg") return "unreadable";
      pictures.push(encode(canvas, isClear || LOSSLESS.includes(type)));
    }
    return pictures;
  } catch {
    return "unreadable";
  }
}

type Drawable = Awaited<ReturnType<typeof loadImage>> | Canvas;

async function decode(bytes: Buffer, type: string): Promise<Drawable> {
  if (type === "tiff") return drawn(readTiff(bytes));
  if (type === "heic" || type === "heif") return drawn(await readHeic(bytes));
  // `loadImage` also rotates a photo if the camera was held sideways.
  return loadImage(bytes);
}

function drawn(pixels: ImageData): Canvas {
  const canvas = createCanvas(pixels.width, pixels.height);
  canvas.getContext("2d").putImageData(pixels, 0, 0);
  return canvas;
}

function readTiff(bytes: Buffer): ImageData {
  const [page] = UTIF.decode(bytes);
  if (!isReadTiff(page)) throw new Error("Its pixels are stored in an unknown way.");
  UTIF.decodeImage(bytes, page);
  const pixels = new Uint8ClampedArray(UTIF.toRGBA8(page));
  // The picture stays blank if the library doesn't know its colour format.
  if (!pixels.some(Boolean)) throw new Error("Its colours are of an unknown kind.");
  return new ImageData(pixels, page.width, page.height);
}

/**
 * Whether the library can read this TIFF's pixels. For a TIFF that it can't read, the library reports no error, but
 * returns a black or garbled picture.
 */
function isReadTiff(page: UTIF.IFD): boolean {
  const tag = (number: number) => (page[`t${number}`] as number[] | undefined)?.[0] ?? 1;
  const [depth, compression, samples, arrangement, difference, format] = [258, 259, 277, 284, 317, 339].map(
    tag,
  );
  const isFloat = depth === 32 && format === 3 && difference === 1;
  return (
    (compression <= 8 || compression === 32946 || compression === 32773) &&
    (samples === 1 || arrangement === 1) &&
    (isFloat || (depth <= 16 && format === 1 && difference <= 2))
  );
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

interface Piece {
  picture: Drawable;
  top: number;
  height: number;
}

function cut(picture: Drawable): Piece[] {
  const { width, height } = picture;
  if (height <= LONG_SIDE || height <= width * LONG_SHAPE) return [{ picture, top: 0, height }];
  const most = Math.max(LONG_SIDE, width);
  const count = Math.ceil((height - OVERLAP) / (most - OVERLAP));
  const step = Math.ceil((height - OVERLAP) / count);
  return Array.from({ length: count }, (_, index) => {
    const top = index * step;
    return { picture, top, height: Math.min(step + OVERLAP, height - top) };
  });
}

function scaleDown({ picture, top, height: whole }: Piece): Canvas {
  const scale = Math.min(1, LONG_SIDE / Math.max(picture.width, whole));
  const [width, height] = [picture.width, whole].map((side) => Math.max(1, Math.round(side * scale)));
  const canvas = createCanvas(width, height);
  const context = canvas.getContext("2d");
  // Smoothing would blur a picture that keeps its size.
  context.imageSmoothingEnabled = scale < 1;
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, 0, top, picture.width, whole, 0, 0, width, height);
  return canvas;
}

function isSeeThrough(canvas: Canvas): boolean {
  const { data } = canvas.getContext("2d").getImageData(0, 0, canvas.width, canvas.height);
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] < 255) return true;
  return false;
}

/**
 * Encodes a canvas with the library's synchronous functions, since its asynchronous ones sometimes crash the program.
 */
function encode(canvas: Canvas, isExact: boolean): Picture {
  const png = isExact ? canvas.encodeSync("png") : undefined;
  if (png && png.length <= MOST_PNG_BYTES) return { bytes: png, type: "image/png" };
  const context = canvas.getContext("2d");
  context.globalCompositeOperation = "destination-over";
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  return { bytes: canvas.encodeSync("jpeg", JPEG_QUALITY), type: "image/jpeg" };
}

/*
 * Builds sample pictures in many formats and checks what `preparePicture` makes of them: the type,
 * the size, the rotation and whether everything stays visible, or the reason for a refusal.
 * `beforeAll` fills `files`, which the tests share and must not change. Where a test needs a
 * damaged picture, it therefore cuts or copies the bytes first.
 */
import { createCanvas, loadImage } from "@napi-rs/canvas";
import UTIF from "utif2";
import { beforeAll, expect, it } from "vitest";
import { HEIC } from "../../../tests/support/pictures";
import { type Picture, preparePicture } from "./preparePicture";

const files: Record<string, Uint8Array> = {};

/** in px; larger than models need */
const WIDTH = 4000;

beforeAll(async () => {
  const canvas = createCanvas(WIDTH, 100);
  const context = canvas.getContext("2d");
  // The left half is red and the right half blue, so that the top left pixel shows whether a
  // picture was turned the right way.
  for (const [place, color] of ["red", "blue"].entries()) {
    context.fillStyle = color;
    context.fillRect((place * WIDTH) / 2, 0, WIDTH / 2, 100);
  }
  for (const type of ["png", "jpeg", "webp", "avif", "gif"] as const)
    files[type] = canvas.encodeSync(type as "png");
  // Exif data that says that the camera was turned by 90°.
  const turned = Buffer.from(
    "ffe1002245786966000049492a0008000000010012010300010000000600000000000000",
    "hex",
  );
  files["gif with more after its end"] = Buffer.concat([files.gif, Buffer.from("More")]);
  // The Exif data must follow the two bytes with which a JPEG starts.
  files.turned = Buffer.concat([files.jpeg.subarray(0, 2), turned, files.jpeg.subarray(2)]);
  const pixels = context.getImageData(0, 0, WIDTH, 100).data;
  files.tiff = new Uint8Array(UTIF.encodeImage(new Uint8Array(pixels), WIDTH, 100));
  files.heic = HEIC;
  const clear = Buffer.alloc(126);
  clear.write("BM");
  // The keys are byte offsets in the BMP: 126 bytes in all, with the pixels from 122. 0x200001
  // fills two fields at once, 1 plane and 32 bits per pixel.
  const sizes = { 2: 126, 10: 122, 14: 108, 18: 1, 22: 1, 26: 0x200001, 30: 3, 34: 4 };
  // The first four are the masks for red, green, blue and alpha. The last is the only pixel, red
  // with an alpha of 0x80, so about half transparent.
  const colors = { 54: 0xff0000, 58: 0xff00, 62: 0xff, 66: 0xff000000, 122: 0x80ff0000 };
  for (const [at, value] of Object.entries({ ...sizes, ...colors })) clear.writeUInt32LE(value, Number(at));
  files["see-through bmp"] = clear;
});

/**
 * Turns a refusal into an error, so that the test fails with its reason.
 */
async function prepared(file: Uint8Array): Promise<Picture[]> {
  const pictures = await preparePicture(file);
  if (typeof pictures === "string") throw new Error(pictures);
  return pictures;
}

// 4000 × 100 px is halved to 2000 × 50. The turned picture is 100 × 4000 and gets cut instead:
// (4000 − 60) / (2000 − 60) rounds up to 3 pieces, with a step of 1314, so the first is 1314 + 60
// = 1374 px high.
it.each([
  ["png", "image/png", 2000, 50],
  ["gif", "image/png", 2000, 50],
  ["gif with more after its end", "image/png", 2000, 50],
  ["tiff", "image/png", 2000, 50],
  ["see-through bmp", "image/png", 1, 1],
  ["jpeg", "image/jpeg", 2000, 50],
  ["turned", "image/jpeg", 100, 1374],
  ["webp", "image/jpeg", 2000, 50],
  ["avif", "image/jpeg", 2000, 50],
  ["heic", "image/jpeg", 32, 16],
])("makes of a %s picture one that every model takes", async (kind, type, width, height) => {
  const [picture] = await prepared(files[kind]);
  const canvas = createCanvas(width, height);
  const context = canvas.getContext("2d");
  const image = await loadImage(Buffer.from(picture.bytes));
  context.drawImage(image, 0, 0);
  expect([picture.type, image.width, image.height]).toEqual([type, width, height]);
  // A JPEG changes colours slightly, so a clear lead of red over blue is enough.
  const [red, , blue] = context.getImageData(0, 0, 1, 1).data;
  expect(red - blue).toBeGreaterThan(200);
});

it("keeps a long screenshot readable, line by line, and refuses one of more pieces than a message takes", async () => {
  // This gives 8 pieces, since 14,940 / 1940 is about 7.7. With a step of 1868 and the overlap,
  // they are at most 1928 px high and keep their full width.
  const [width, height] = [300, 15_000];
  const canvas = createCanvas(width, height);
  const context = canvas.getContext("2d");
  // Each line has a colour of its own.
  const lines = Array.from({ length: height / 50 }, (_, line) => [line % 250, 255 - (line % 250), line >> 3]);
  for (const [line, color] of lines.entries()) {
    context.fillStyle = `rgb(${color})`;
    context.fillRect(0, line * 50, width, 50);
  }
  const seen = new Set<string>();
  for (const { bytes } of await prepared(canvas.encodeSync("png"))) {
    const image = await loadImage(Buffer.from(bytes));
    expect([image.width, image.height <= 2000]).toEqual([width, true]);
    const piece = createCanvas(width, image.height).getContext("2d");
    piece.drawImage(image, 0, 0);
    const pixels = piece.getImageData(0, 0, 1, image.height).data;
    const colorAt = (row: number) => [...pixels.subarray(row * 4, row * 4 + 3)].join();
    // A line is 50 px high. If rows 49 px apart have the same colour, they are its first and last
    // row, so this piece contains the whole line.
    for (let row = 0; row + 49 < image.height; row++)
      if (colorAt(row) === colorAt(row + 49)) seen.add(colorAt(row));
  }
  expect(lines.filter((color) => !seen.has(color.join()))).toEqual([]);
  // Has few pixels, but would need 21 pieces, one more than allowed.
  expect(await preparePicture(createCanvas(10, 40_000).encodeSync("png"))).toBe("too large");
});

it("refuses what was cut off, isn't a picture or claims too many pixels", async () => {
  for (const kind of ["png", "gif", "jpeg", "webp", "avif", "heic"])
    expect([kind, await preparePicture(files[kind].subarray(0, files[kind].length * 0.9))]).toEqual([
      kind,
      "unreadable",
    ]);
  expect(await preparePicture(Buffer.from("<svg/>"))).toBe("unreadable");
  const bomb = Buffer.from(files.png);
  // A PNG has its height at byte 20. The claimed 4000 × 100,000 px are over the limit of 100
  // million, which is checked before decoding.
  bomb.writeUInt32BE(100_000, 20);
  expect(await preparePicture(bomb)).toBe("too large");
});

it.each([
  ["its colours apart", { t284: [2] }],
  ["differences of numbers with a point", { t317: [3] }],
  ["an unknown compression", { t259: [50_000] }],
  ["the colours of printers", { t262: [5] }],
])("refuses a TIFF with %s, which would come out garbled or black", async (_, tags) => {
  // The samples aren't zero, so the pixels put in aren't blank themselves.
  const pixels = new Uint8Array(4 * 4 * 4).fill(200);
  const tiff = UTIF.encodeImage(pixels, 4, 4, tags as unknown as UTIF.IFD);
  expect(await preparePicture(new Uint8Array(tiff))).toBe("unreadable");
});

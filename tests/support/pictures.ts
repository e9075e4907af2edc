/*
 * Gives tests pictures in the formats that users send: a small HEIC photo stored as it is, and
 * PNG, JPEG or AVIF pictures of any size, drawn pixel by pixel and encoded in memory.
 */
import { createCanvas } from "@napi-rs/canvas";

/** 16 px of red beside 16 of blue, as phones store their photos. */
export const HEIC = Buffer.from(
  "AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAa1tZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAACAAAAEGlkYXQAAAAAACAAEAAAADhpbG9jAQAAAERAAAIAAQAAAAAAAAHRAAEAAAAAAAAAnwACAAEAAAAAAAAAAQAAAAAAAAAIAAAAOGlpbmYAAAAAAAIAAAAVaW5mZQIAAAEAAQAAaHZjMQAAAAAVaW5mZQIAAAAAAgAAZ3JpZAAAAADYaXBycAAAALZpcGNvAAAAdmh2Y0MBA3AAAAAAAAAAAAAe8AD8/fj4AAAPAyAAAQAYQAEMAf//A3AAAAMAkAAAAwAAAwAeugJAIQABACpCAQEDcAAAAwCQAAADAAADAB6gIIEFluqumubgQEDAgAAAAwCAAAADAIQiAAEABkQBwXPBiQAAABRpc3BlAAAAAAAAAEAAAABAAAAAFGlzcGUAAAAAAAAAIAAAABAAAAAQcGl4aQAAAAADCAgIAAAAGmlwbWEAAAAAAAAAAgABAoECAAICA4QAAAAaaXJlZgAAAAAAAAAOZGltZwACAAEAAQAAAKdtZGF0AAAAmygBrxMhnc0Y+BD3Z//rvBX/lWs/8ze5bP/xwqffty1f+sz3pBR6+it5whydt88CCFm4UliRQr0YP6b25xh6Zd42hPMbF5Q4nBk6WFDuqLogIvWvI+c76KnqgKe5g91Y4uYxnG0SDY+m13fO25ORICyMLoKLgMsZqc6yWpzXkEkIHAMNTvrfLUOw1rRaKIL46yMx8dkGizWoqY9m",
  "base64",
);

/** As heavy as a phone's, and larger than some providers take. */
export function takePhoto(type: "png" | "jpeg" | "avif", width = 2400, height = 1800): Buffer {
  const canvas = createCanvas(width, height);
  const context = canvas.getContext("2d");
  const pixels = context.createImageData(width, height);
  // Each call starts from the same number, so equal sizes give equal pixels. The products stay
  // below 2 ** 53, where numbers are still exact.
  let grain = 1;
  for (let place = 0; place < pixels.data.length; place++) {
    grain = (grain * 48271) % 2147483647;
    // Every fourth byte is a pixel's alpha, and 255 keeps it opaque.
    pixels.data[place] = place % 4 === 3 ? 255 : grain >> 8;
  }
  context.putImageData(pixels, 0, 0);
  // AVIF takes options instead of a quality, and speed 10 is its fastest.
  return type === "avif" ? canvas.encodeSync(type, { speed: 10 }) : canvas.encodeSync(type as "jpeg", 100);
}

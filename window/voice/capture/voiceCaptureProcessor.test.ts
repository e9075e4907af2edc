/*
 * Checks the encoder by decoding its output again, and its base64 against Node's, with and without
 * padding.
 */
import { expect, it } from "vitest";
import { decodePcm16 } from "./pcm16";
import { bytesToBase64, encodeSamplesToBase64PCM16 } from "./voiceCaptureProcessor";

const encode = (samples: ArrayLike<number>, rate: number) => [
  ...decodePcm16(encodeSamplesToBase64PCM16(Float32Array.from(samples), rate)),
];

it.each([0, 1, 2, 3, 4])("writes %i bytes as base64", (length) => {
  const bytes = Buffer.from([255, 0, 251, 16].slice(0, length));
  expect(bytesToBase64(bytes)).toBe(bytes.toString("base64"));
});

it("makes 16-bit samples at 24 kHz of any rate", () => {
  expect(encode([0.5, -0.5, 1.5, -1.5, -0.00001], 24_000)).toEqual([16383, -16384, 32767, -32768, -1]);
  // The ratio is 2/3, so output sample 1 lies at input position 1.5, halfway between 0 and 1:
  // floor(0.5 * 32767) = 16383.
  expect(encode([0, 0, 1, 1], 36_000)).toEqual([0, 16383]);
  expect(encode(new Float32Array(4096), 44_100)).toHaveLength(2229);
});

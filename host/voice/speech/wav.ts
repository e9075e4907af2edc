/*
 * Writes samples as a WAV file for speech recognition, and reads the WAV file that a voice
 * returns. `readWav` walks through the file's chunks, remembers the format and passes it with the
 * audio to `readSamples`, which mixes the channels into one. The rate is returned unchanged, so
 * the caller must resample.
 */
import { bytesOfPcm, type Pcm, pcmOfBytes } from "./pcm";

const INTEGERS = 1;
const FLOATS = 3;
const EXTENSIBLE = 0xfffe;

export function writeWav(pcm: Pcm, rate: number): Buffer {
  const head = Buffer.alloc(44);
  head.write("RIFF", 0);
  // This size leaves out the file's first 8 bytes: 44 - 8 = 36 bytes of header, then the samples.
  head.writeUInt32LE(36 + pcm.byteLength, 4);
  head.write("WAVEfmt ", 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(INTEGERS, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(rate, 24);
  head.writeUInt32LE(rate * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write("data", 36);
  head.writeUInt32LE(pcm.byteLength, 40);
  return Buffer.concat([head, bytesOfPcm(pcm)]);
}

export function readWav(file: Buffer): { pcm: Pcm; rate: number } {
  const isWav = file.toString("latin1", 0, 4) === "RIFF" && file.toString("latin1", 8, 12) === "WAVE";
  let format: Buffer | undefined;
  for (let at = 12; isWav && at + 8 <= file.length; ) {
    const name = file.toString("latin1", at, at + 4);
    const length = file.readUInt32LE(at + 4);
    at += 8;
    if (name === "fmt " && length >= 16) format = file.subarray(at, at + length);
    // Some servers begin to send the file before they know its length. Then the length given here is 0 or much too
    // large, and the audio goes on to the end of the file.
    if (name === "data" && format)
      return readSamples(format, file.subarray(at, length ? at + length : undefined));
    at += length + (length % 2);
  }
  throw new Error("The voice's answer is no WAV audio.");
}

function readSamples(format: Buffer, data: Buffer): { pcm: Pcm; rate: number } {
  // An extensible format keeps its real code at byte 24.
  const kind = format.readUInt16LE(format.readUInt16LE(0) === EXTENSIBLE ? 24 : 0);
  const channels = format.readUInt16LE(2);
  const rate = format.readUInt32LE(4);
  const width = format.readUInt16LE(14) / 8;
  const isKnown = kind === FLOATS ? width === 4 : kind === INTEGERS && [2, 3, 4].includes(width);
  if (!isKnown || !channels || rate < 4000) throw new Error("The voice's WAV audio is of an unknown kind.");
  if (channels === 1 && width === 2) return { pcm: pcmOfBytes(data), rate };

  // Integers are little-endian, so their last two bytes are the highest 16 bits. A 24-bit sample
  // is read from its second byte on, and its lowest 8 bits are dropped.
  const read = (at: number) =>
    kind === FLOATS ? data.readFloatLE(at) * 32767 : data.readInt16LE(at + width - 2);
  const pcm = new Int16Array(Math.floor(data.length / width / channels));
  for (let at = 0; at < pcm.length; at++) {
    let sum = 0;
    for (let channel = 0; channel < channels; channel++) sum += read((at * channels + channel) * width);
    // Without the limits, a float of 1.5 (49,150) would wrap around to -16,386.
    pcm[at] = Math.max(-32768, Math.min(32767, sum / channels));
  }
  return { pcm, rate };
}

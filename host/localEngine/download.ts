import { createHash } from "node:crypto";
import { once } from "node:events";
import { mkdir, open, rm } from "node:fs/promises";
import { dirname } from "node:path";
import { finished } from "node:stream/promises";
import { hostText } from "../../contract";
import { freeStreamedMemory } from "../network/freeStreamedMemory";
import { hostFetch } from "../network/hostFetch";
import { rename } from "../storage/rename";
import type { HubFile } from "./hub";
import { partOf, sizeOf } from "./modelFiles";

/** Thrown if a download stops before the file is complete. The next try usually has to download only the rest. */
export class BrokenDownload extends Error {}

export interface Download {
  file: HubFile;
  path: string;
  signal: AbortSignal;
  /**
   * Called with the number of bytes so far. "verifying" means that the part from an earlier try is being read from the
   * disk, to compute the checksum.
   */
  onProgress(phase: "downloading" | "verifying", bytes: number): void;
}

const SILENCE_MS = 60_000;
const BUFFER = { highWaterMark: 1024 * 1024 };

/** The file only gets its name when it's complete and its checksum is right. */
export async function download(task: Download): Promise<void> {
  const { file, path, signal } = task;
  const part = partOf(path);
  await mkdir(dirname(path), { recursive: true });
  const sha256 = await completePart(task, part).catch((error: NodeJS.ErrnoException) => {
    signal.throwIfAborted();
    throw new BrokenDownload(
      error.code === "ENOSPC" || error.code === "EDQUOT"
        ? hostText("downloadFillsDisk")
        : hostText("downloadBroken", {
            reason:
              error.code === "ECONNRESET"
                ? hostText("downloadLostConnection")
                : error.message || error.code || "",
          }),
    );
  });
  if (sha256 === file.sha256) return rename(part, path);
  await rm(part, { force: true });
  throw new Error(hostText("downloadWrong"));
}

/** Downloads the missing rest of a partial file, and returns the checksum of the whole file. */
async function completePart({ file, signal, onProgress }: Download, part: string): Promise<string> {
  let hash = createHash("sha256");
  let bytes = 0;
  const take = (phase: "downloading" | "verifying", chunk: Uint8Array) => {
    hash.update(chunk);
    freeStreamedMemory(chunk);
    bytes += chunk.length;
    onProgress(phase, bytes);
  };
  if (await sizeOf(part))
    for await (const chunk of (await open(part)).createReadStream({ signal, ...BUFFER }))
      take("verifying", chunk);
  if (bytes >= file.bytes) return hash.digest("hex");

  const silence = new AbortController();
  const watch = setTimeout(() => silence.abort(new Error(hostText("downloadStalled"))), SILENCE_MS);
  try {
    onProgress("downloading", bytes);
    const { status, headers, body } = await hostFetch(file.address, {
      headers: bytes ? { range: `bytes=${bytes}-` } : {},
      signal: AbortSignal.any([signal, silence.signal]),
    });
    if (!body || (status !== 200 && status !== 206)) {
      await body?.cancel();
      // Status 416 means that the server's file is no longer than the partial file, although more was announced. Every
      // further try would get the same answer. So the partial file is deleted, and the next try starts anew.
      if (status === 416) await rm(part, { force: true });
      throw new Error(hostText("downloadRefused", { status }));
    }
    // Some networks require a sign-in, and send a web page for it instead of the file. The partial file is then kept.
    if (headers.get("content-type")?.includes("text/html")) {
      await body.cancel();
      throw new Error(hostText("downloadIsPage"));
    }
    // A server that doesn't support ranges sends the whole file.
    if (status === 200) [hash, bytes] = [createHash("sha256"), 0];
    const opened = await open(part, bytes ? "a" : "w").catch(async (error) => {
      await body.cancel();
      throw error;
    });
    const written = opened.createWriteStream({ flush: true, ...BUFFER });
    // If writing fails, `await closed` below throws the error. The empty `catch` is needed because an error can come
    // earlier. Node would end the program if nobody handled it.
    const closed = finished(written);
    closed.catch(() => {});
    try {
      for await (const chunk of body as unknown as AsyncIterable<Uint8Array>) {
        watch.refresh();
        take("downloading", chunk);
        // Stops if writing has failed. Also stops if the server sends more than it has announced, since that could fill
        // the disk.
        if (bytes > file.bytes || written.errored) break;
        if (!written.write(chunk)) await once(written, "drain");
      }
    } finally {
      // What was downloaded is kept, even if the connection broke.
      written.end();
      await closed;
    }
  } finally {
    clearTimeout(watch);
  }
  if (bytes < file.bytes) throw new Error(hostText("downloadTooShort"));
  return hash.digest("hex");
}

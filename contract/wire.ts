import { addExtension, Packr } from "msgpackr";
import { readCounts } from "./countsText";
import { fromExactJson } from "./exactJson";
import { readTreeText } from "./treeText";

/** The messages on a window's socket. Dates, bytes, errors and undefined values arrive unchanged. */

export type WindowFrame =
  | { kind: "request"; id: number; channel: string; args: unknown[] }
  | { kind: "message"; channel: string; args: unknown[] };

export type HostFrame =
  /**
   * The first frame on every connection. `proof` is the host's answer to the challenge in the socket's address. If the
   * page isn't known any more, it has missed events and loads anew.
   */
  | { kind: "welcome"; pageIsKnown: boolean; proof: string }
  | { kind: "answer"; id: number; value: unknown }
  /** the host's error as text */
  | { kind: "failure"; id: number; error: string }
  | { kind: "event"; channel: string; args: unknown[] }
  /** the host is about to end, so the window must send now what it still holds back */
  | { kind: "quit" };

const packr = new Packr({ structuredClone: true, moreTypes: true, useRecords: true });

export const packFrame = (frame: WindowFrame | HostFrame): Uint8Array<ArrayBuffer> =>
  packr.pack(frame) as Uint8Array<ArrayBuffer>;
export const unpackFrame = <Frame extends WindowFrame | HostFrame>(bytes: Uint8Array): Frame =>
  packr.unpack(bytes) as Frame;

/**
 * Large values that the host already has as bytes, from another thread or a file. They are sent unchanged, and decoded
 * on arrival. Only "bytes" isn't decoded, so that the window can read a long chat or a large tree in steps.
 */
export const READY_FORMS = { list: 1, tree: 2, counts: 3, bytes: 4 } as const;

addExtension({ type: READY_FORMS.list, unpack: (lines: Uint8Array) => [...readJsonLines(lines)] });
addExtension({ type: READY_FORMS.tree, unpack: readTreeText });
addExtension({ type: READY_FORMS.counts, unpack: readCounts });
addExtension({ type: READY_FORMS.bytes, unpack: (lines: Uint8Array) => lines });

const MARK = "\uFEFF";
const keepingMark = new TextDecoder("utf-8", { ignoreBOM: true });

class MarkedText {
  constructor(readonly text: string) {}
}
addExtension({
  Class: MarkedText,
  type: 5,
  pack: ({ text }: MarkedText) => new TextEncoder().encode(text) as Buffer,
  unpack: (bytes: Uint8Array) => keepingMark.decode(bytes),
});

/** Keeps a byte order mark at the beginning of a file's text, which would otherwise get lost. */
export const wholeText = (text: string): string =>
  text.startsWith(MARK) ? (new MarkedText(text) as unknown as string) : text;

export function* readJsonLines(lines: Uint8Array): Iterable<unknown> {
  const text = new TextDecoder();
  for (let start = 0; start < lines.length; ) {
    const end = lines.indexOf(10, start);
    yield fromExactJson(text.decode(lines.subarray(start, end)));
    start = end + 1;
  }
}

/** Closing codes of the socket that a page must tell apart from a broken connection. */
export const SocketClose = {
  /** the same window was opened in another page, which now has it */
  TakenOver: 4001,
  /** the page must load anew */
  Reload: 4002,
  /** the received data is no frame */
  NoFrame: 4003,
  /** the page must close itself */
  CloseWindow: 4004,
} as const;

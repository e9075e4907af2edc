import { addExtension, Packr } from "msgpackr";
import { readCounts } from "./countsText";
import { fromExactJson } from "./exactJson";
import { readTreeText } from "./treeText";

/** What travels over a window's socket. Dates, bytes, errors and absent values arrive as they left. */

export type WindowFrame =
  | { kind: "request"; id: number; channel: string; args: unknown[] }
  | { kind: "message"; channel: string; args: unknown[] };

export type HostFrame =
  /**
   * first on every connection, with the host's answer to the challenge in the socket's address; a page that isn't
   * known any more has missed events and loads anew
   */
  | { kind: "welcome"; pageIsKnown: boolean; proof: string }
  | { kind: "answer"; id: number; value: unknown }
  /** the text form of the host's error */
  | { kind: "failure"; id: number; error: string }
  | { kind: "event"; channel: string; args: unknown[] }
  /** the host is about to end; what the window still holds back has to be sent now */
  | { kind: "quit" };

const packr = new Packr({ structuredClone: true, moreTypes: true, useRecords: true });

export const packFrame = (frame: WindowFrame | HostFrame): Uint8Array<ArrayBuffer> =>
  packr.pack(frame) as Uint8Array<ArrayBuffer>;
export const unpackFrame = <Frame extends WindowFrame | HostFrame>(bytes: Uint8Array): Frame =>
  packr.unpack(bytes) as Frame;

/**
 * Large values lie ready in the host as bytes, written by another thread or read from a file. They travel
 * as they are and arrive as what they stand for: "list" and "bytes" are lines of JSON, the second to be
 * read in steps.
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

/** For the text of a file: a byte order mark at its beginning wouldn't arrive otherwise. */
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
  /** the page is to load anew */
  Reload: 4002,
  /** what came is no frame */
  NoFrame: 4003,
  /** the page is to close itself */
  CloseWindow: 4004,
} as const;

import { addExtension, Packr } from "msgpackr";
import { readCounts } from "./countsText";
import { fromExactJson } from "./exactJson";
import { readTreeText } from "./treeText";

/** What travels over a window's socket. Dates, bytes, errors and absent values arrive as they left. */

export type WindowFrame =
  | { kind: "request"; id: number; channel: string; args: unknown[] }
  | { kind: "message"; channel: string; args: unknown[] };

export type HostFrame =
  /** first on every connection; a page that isn't known any more has missed events and loads anew */
  | { kind: "welcome"; pageIsKnown: boolean }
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
 * Long lists travel as lines of JSON, which the host keeps ready. They arrive as the list of their values,
 * or as they are, so that they can be read in steps.
 */
export const JSON_LINES = { list: 1, bytes: 4 } as const;

addExtension({ type: JSON_LINES.list, unpack: (lines: Uint8Array) => [...readJsonLines(lines)] });
addExtension({ type: JSON_LINES.bytes, unpack: (lines: Uint8Array) => lines });

export function* readJsonLines(lines: Uint8Array): Iterable<unknown> {
  const text = new TextDecoder();
  for (let start = 0; start < lines.length; ) {
    const end = lines.indexOf(10, start);
    yield fromExactJson(text.decode(lines.subarray(start, end)));
    start = end + 1;
  }
}

/** A project's tree that was written as text in another thread; it arrives as its entries. */
export class PackedTree {
  constructor(readonly text: Uint8Array) {}
}

addExtension({ Class: PackedTree, type: 2, pack: ({ text }: PackedTree) => text, unpack: readTreeText });

/** Numbers by path that were written as text in another thread; they arrive as a record. */
export class PackedCounts {
  constructor(readonly text: Uint8Array) {}
}

addExtension({ Class: PackedCounts, type: 3, pack: ({ text }: PackedCounts) => text, unpack: readCounts });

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

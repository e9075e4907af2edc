import { addExtension, Packr } from "msgpackr";
import { readCounts } from "./countsText";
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

/** A list whose items are packed already, so that a long one needn't be packed for each answer anew. */
export class PackedList {
  constructor(readonly items: Uint8Array[]) {}
}

/** Packs one item of such a list. */
export const packItem = (item: unknown): Uint8Array => new Uint8Array(packr.pack(item));

const LIST_HEAD = 0xdd;
const LIST_HEAD_BYTES = 5;

addExtension({
  Class: PackedList,
  type: 1,
  pack({ items }: PackedList) {
    const bytes = new Uint8Array(items.reduce((sum, item) => sum + item.length, LIST_HEAD_BYTES));
    bytes[0] = LIST_HEAD;
    new DataView(bytes.buffer).setUint32(1, items.length);
    let at = LIST_HEAD_BYTES;
    for (const item of items) {
      bytes.set(item, at);
      at += item.length;
    }
    return bytes;
  },
  unpack: (bytes: Uint8Array) => packr.unpack(bytes),
});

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
} as const;

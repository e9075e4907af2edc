import { readFile } from "node:fs/promises";
import { createIsomorphicCanvasFactory, getDocumentProxy } from "unpdf";

/** Of a whole document, only this many pages are drawn, since the user has to wait for them. */
const MOST_PAGES = 30;
/**
 * The longer side of each picture, in pixels. Larger pictures would be useless, since the models' providers shrink
 * them.
 */
const LONG_SIDE = 1568;
const JPEG_QUALITY = 85;

interface BrowserCanvas {
  canvas: HTMLCanvasElement;
  canvasContext: CanvasRenderingContext2D;
}

// Node 20 lacks this method. Without it, pages with embedded fonts can't be drawn.
if (!("transferToFixedLength" in ArrayBuffer.prototype))
  Object.defineProperty(ArrayBuffer.prototype, "transferToFixedLength", {
    value(this: ArrayBuffer, length = this.byteLength) {
      const copy = new Uint8Array(length);
      copy.set(new Uint8Array(this, 0, Math.min(length, this.byteLength)));
      return copy.buffer;
    },
  });

/**
 * Makes a picture of each of the `wanted` pages, which are counted from 1. By default, these are the first ones. The
 * pictures are JPEGs, since a scanned page takes ten times as much as a PNG.
 */
export async function renderPdfPages(source: string | Uint8Array, wanted?: number[]): Promise<Uint8Array[]> {
  const bytes = typeof source === "string" ? await readFile(source) : source;
  const { createCanvas } = await import("@napi-rs/canvas");
  const CanvasFactory = await createIsomorphicCanvasFactory(() => import("@napi-rs/canvas"));
  const document = await getDocumentProxy(new Uint8Array(bytes), { CanvasFactory });
  try {
    const pictures: Uint8Array[] = [];
    const first = Array.from({ length: Math.min(document.numPages, MOST_PAGES) }, (_, place) => place + 1);
    for (const number of wanted ?? first) {
      const page = await document.getPage(number);
      const { width, height } = page.getViewport({ scale: 1 });
      const viewport = page.getViewport({ scale: LONG_SIDE / Math.max(width, height) });
      const canvas = createCanvas(Math.ceil(viewport.width), Math.ceil(viewport.height));
      // The library's types only know a browser's canvas.
      const target = { canvas, canvasContext: canvas.getContext("2d") } as unknown as BrowserCanvas;
      await page.render({ ...target, viewport }).promise;
      pictures.push(canvas.encodeSync("jpeg", JPEG_QUALITY));
    }
    return pictures;
  } finally {
    await document.loadingTask.destroy();
  }
}

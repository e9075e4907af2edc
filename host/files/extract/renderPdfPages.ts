import { readFile } from "node:fs/promises";
import { createIsomorphicCanvasFactory, getDocumentProxy, renderPageAsImage } from "unpdf";

/** Of a whole document, only this many pages are drawn, since the user has to wait for them. */
const MOST_PAGES = 30;
/**
 * The longer side of each picture, in pixels. Larger pictures would be useless, since the models' providers shrink
 * them.
 */
const LONG_SIDE = 1568;

// Node 20 lacks this method. Without it, pages with embedded fonts can't be drawn.
if (!("transferToFixedLength" in ArrayBuffer.prototype))
  Object.defineProperty(ArrayBuffer.prototype, "transferToFixedLength", {
    value(this: ArrayBuffer, length = this.byteLength) {
      const copy = new Uint8Array(length);
      copy.set(new Uint8Array(this, 0, Math.min(length, this.byteLength)));
      return copy.buffer;
    },
  });

/** Makes a PNG of each of the `wanted` pages, which are counted from 1. By default, these are the first ones. */
export async function renderPdfPages(source: string | Uint8Array, wanted?: number[]): Promise<Uint8Array[]> {
  const bytes = typeof source === "string" ? await readFile(source) : source;
  const canvasImport = () => import("@napi-rs/canvas");
  const CanvasFactory = await createIsomorphicCanvasFactory(canvasImport);
  const document = await getDocumentProxy(new Uint8Array(bytes), { CanvasFactory });
  try {
    const pictures: Uint8Array[] = [];
    const first = Array.from({ length: Math.min(document.numPages, MOST_PAGES) }, (_, place) => place + 1);
    for (const number of wanted ?? first) {
      const { width, height } = (await document.getPage(number)).getViewport({ scale: 1 });
      const scale = LONG_SIDE / Math.max(width, height);
      pictures.push(new Uint8Array(await renderPageAsImage(document, number, { canvasImport, scale })));
    }
    return pictures;
  } finally {
    await document.loadingTask.destroy();
  }
}

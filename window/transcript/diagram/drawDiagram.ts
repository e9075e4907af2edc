import { cleanSvg } from "./cleanSvg";
import { type DiagramTheme, type Drawing, keepDrawing, recallDrawing } from "./diagramRecords";
import type { DrawingAnswer, DrawingRequest } from "./diagramWorker";
import DiagramWorker from "./diagramWorker?worker";

/** After this long without a result the worker is stopped. */
const PATIENCE_MS = 20_000;

/** The worker that draws; it starts with the first diagram. */
let worker: Worker | undefined;
let requests = 0;
const waiting = new Map<number, (drawing: Drawing | undefined) => void>();

/**
 * Draws the diagram in a worker. Returns the error if the text is faulty, and nothing if drawing failed for
 * another reason.
 */
export async function drawDiagram(text: string, theme: DiagramTheme): Promise<Drawing | undefined> {
  const known = recallDrawing(text, theme);
  if (known) return known;
  const drawn = await request(text, theme);
  const drawing = drawn?.svg ? { svg: cleanSvg(drawn.svg) } : drawn;
  if (drawing) keepDrawing(text, theme, drawing);
  return drawing;
}

const request = (text: string, theme: DiagramTheme) =>
  new Promise<Drawing | undefined>((resolve) => {
    const id = ++requests;
    const timer = setTimeout(giveUp, PATIENCE_MS);
    waiting.set(id, (drawing) => {
      clearTimeout(timer);
      waiting.delete(id);
      resolve(drawing);
    });
    worker ??= startWorker();
    worker.postMessage({ id, text, theme } satisfies DrawingRequest);
  });

function startWorker(): Worker {
  const started = new DiagramWorker();
  started.onmessage = ({ data }: MessageEvent<DrawingAnswer>) => waiting.get(data.id)?.(data.drawing);
  started.onerror = giveUp;
  return started;
}

function giveUp(): void {
  worker?.terminate();
  worker = undefined;
  for (const answer of [...waiting.values()]) answer(undefined);
}

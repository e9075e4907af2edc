import type { PageArea } from "../../../contract";
import { ToolError } from "../../agent/tools/tool";
import { callWithObject } from "../pages/callInPage";
import type { PageElement } from "./references";

export async function callWithElement<Args extends unknown[], Result>(
  { session, backendNodeId }: PageElement,
  work: (element: never, ...args: Args) => Result,
  ...args: Args
): Promise<Awaited<Result>> {
  const { object } = await session.send("DOM.resolveNode", { backendNodeId });
  return callWithObject(session, object.objectId, work, ...args);
}

/** Where an element is drawn in the page's view. For a link that wraps, this is its first line. */
export async function areaOf({ session, backendNodeId, frame }: PageElement): Promise<PageArea> {
  const [{ quads }, origin] = await Promise.all([
    session.send("DOM.getContentQuads", { backendNodeId }),
    originOf(frame),
  ]);
  const [xs, ys] = [0, 1].map((axis) => quads[0].filter((_, index) => index % 2 === axis));
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return { x: origin.x + x, y: origin.y + y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
}

async function originOf(frame: PageElement | undefined): Promise<{ x: number; y: number }> {
  if (!frame) return { x: 0, y: 0 };
  const { model } = await frame.session.send("DOM.getBoxModel", { backendNodeId: frame.backendNodeId });
  const outer = await originOf(frame.frame);
  return { x: outer.x + model.content[0], y: outer.y + model.content[1] };
}

/** Scrolls the element into view and returns its middle. Throws if a person couldn't reach the element. */
export async function reach(element: PageElement): Promise<{ x: number; y: number }> {
  const obstacle = await callWithElement(element, findObstacle).catch(() => "is no longer on the page");
  if (obstacle) throw new ToolError(`${element.label} ${obstacle}. Take a new BrowserSnapshot.`);
  // Waits until the frames around the element have scrolled too, which happens in other processes.
  for (let { frame } = element; frame; frame = frame.frame) await callWithElement(frame, nextFrames);
  return middleOf(await areaOf(element));
}

export const middleOf = ({ x, y, width, height }: PageArea) => ({ x: x + width / 2, y: y + height / 2 });

export const nextFrames = (): Promise<unknown> =>
  new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));

function findObstacle(element: HTMLElement): string | undefined {
  if (!element.isConnected) return "is no longer on the page";
  if (element.matches(":disabled")) return "is disabled";
  const root = element.getRootNode() as Document;
  let hit: Element | null = null;
  // If a bar at the edge covers the element, the second try scrolls it to the centre.
  for (const block of ["nearest", "center"] as const) {
    element.scrollIntoView({ block, inline: "nearest", behavior: "instant" });
    const [box] = element.getClientRects();
    if (!box) return "isn't visible";
    hit = root.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
    if (element.contains(hit) || hit?.closest("label")?.control === element) return undefined;
  }
  return hit ? `is covered by ${hit.outerHTML.slice(0, 150)}` : "lies outside the view";
}

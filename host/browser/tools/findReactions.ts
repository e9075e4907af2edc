import type { Protocol } from "devtools-protocol";
import type { Session } from "../../chromium/protocol";
import { ignoreFailure } from "../pages/ignoreFailure";

/**
 * The elements of a page that react to the mouse, even if their markup doesn't show it. Each is given by its
 * `backendNodeId`, the browser's number for it.
 */
export interface Reactions {
  clicks: Set<number>;
  drags: Set<number>;
  drops: Set<number>;
  /** Maps a text node to its parent element, if the parent shows a hand cursor. */
  handAround: Map<number, number>;
}

const ELEMENT = 1;
const TEXT = 3;
const CLICKS = new Set(["click", "dblclick", "mousedown", "mouseup", "pointerdown", "pointerup"]);
const DROPS = new Set(["drop", "dragover"]);
/** the cursors that mark draggable elements, even without the attribute `draggable` */
const GRABS = new Set(["grab", "move"]);
const HANDS = new Set(["pointer", ...GRABS]);
/** An element with more listeners than this is probably a framework's root, which listens for the whole page. */
const MOST_LISTENERS = 20;

export async function findReactions(session: Session): Promise<Reactions> {
  const [snapshot, listeners] = await Promise.all([
    session.send("DOMSnapshot.captureSnapshot", { computedStyles: ["cursor"] }),
    findListeners(session),
  ]);
  const reactions: Reactions = {
    clicks: new Set(),
    drags: new Set(),
    drops: new Set(),
    handAround: new Map(),
  };
  for (const { nodes, layout } of snapshot.documents) {
    const { backendNodeId = [], parentIndex = [], nodeType = [], attributes = [] } = nodes;
    const textOf = (index: number) => snapshot.strings[index];
    const cursors = new Map(
      layout.nodeIndex.map((node, index) => [node, textOf(layout.styles[index]?.[0]) ?? ""]),
    );
    for (const [node, cursor] of cursors) {
      const around = backendNodeId[parentIndex[node]];
      if (nodeType[node] === TEXT && reactions.clicks.has(around))
        reactions.handAround.set(backendNodeId[node], around);
      if (nodeType[node] !== ELEMENT) continue;
      const id = backendNodeId[node];
      // Children inherit the cursor, so only the outermost element with it counts.
      if (HANDS.has(cursor) && cursors.get(parentIndex[node]) !== cursor) {
        reactions.clicks.add(id);
        if (GRABS.has(cursor)) reactions.drags.add(id);
      }
      const written = (attributes[node] ?? []).map(textOf);
      if (written[written.indexOf("draggable") + 1] === "true" && written.includes("draggable"))
        reactions.drags.add(id);
    }
  }
  for (const [id, types] of listeners) {
    if (types.length > MOST_LISTENERS) continue;
    if (types.some((type) => CLICKS.has(type))) reactions.clicks.add(id);
    if (types.some((type) => DROPS.has(type))) reactions.drops.add(id);
  }
  return reactions;
}

async function findListeners(session: Session): Promise<Map<number, string[]>> {
  const { result } = await session.send("Runtime.evaluate", { expression: "document.documentElement" });
  const byElement = new Map<number, string[]>();
  if (!result.objectId) return byElement;
  const { listeners } = await session
    .send("DOMDebugger.getEventListeners", { objectId: result.objectId, depth: -1, pierce: true })
    // This fails if the page has just loaded another document. The snapshot that `findReactions` takes is
    // still useful then.
    .catch(() => ({ listeners: [] }));
  ignoreFailure(session.send("Runtime.releaseObject", { objectId: result.objectId }));
  for (const { backendNodeId, type } of listeners as Protocol.DOMDebugger.EventListener[])
    if (backendNodeId) byElement.set(backendNodeId, [...(byElement.get(backendNodeId) ?? []), type]);
  return byElement;
}

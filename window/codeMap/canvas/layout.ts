import { forceCollide, forceLink, forceManyBody, forceSimulation, forceX, forceY } from "d3-force";
import type { CodeMapEdge, CodeMapEntry, CodeMapProjection } from "../../../contract";

export interface CodeMapLayoutNode extends CodeMapEntry {
  x: number;
  y: number;
  fx?: number | null;
  fy?: number | null;
  vx?: number;
  vy?: number;
  isSettlePinned?: boolean;
  renderRadius: number;
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const TICKS = 320;
/** The space for a label below its node, and on each side of the node's centre. */
const LABEL_HEIGHT = 34;
const LABEL_REACH = 54;
const CONTEXT_GAP = 110;
const CONTEXT_ROW = 120;

const isPlaced = ({ isPinned, isSettlePinned }: CodeMapLayoutNode) => isPinned || isSettlePinned;

/** Places the nodes that have no position yet. Returns whether there were any. */
function seedCircleLayout(
  nodes: CodeMapLayoutNode[],
  edges: CodeMapEdge[],
  width: number,
  height: number,
): boolean {
  const free = nodes.filter((node) => !isPlaced(node)).sort((a, b) => (a.node.id < b.node.id ? -1 : 1));
  if (free.length === 0) return false;
  const [centreX, centreY] = [width / 2, height / 2];
  const radius = 0.9 * Math.max(Math.min(width, height) / 2, 55 * Math.sqrt(free.length));
  for (const node of nodes) if (isPlaced(node)) Object.assign(node, { fx: node.x, fy: node.y });
  free.forEach((node, at) => {
    const angle = -Math.PI / 2 + (2 * Math.PI * at) / free.length;
    const [x, y] = [centreX + Math.cos(angle) * 0.6 * radius, centreY + Math.sin(angle) * 0.6 * radius];
    Object.assign(node, { x, y, fx: null, fy: null, vx: 0, vy: 0 });
  });

  const ids = new Set(nodes.map(({ node }) => node.id));
  // Copies, since the simulation replaces the ids in the edges with nodes.
  const links = edges
    .filter(({ source, target }) => ids.has(source) && ids.has(target))
    .map((edge) => ({ ...edge }));
  const share = weightScale(links);
  // With full strength, many edges would pull all nodes into one place.
  const pull = Math.min(1, nodes.length / links.length);
  forceSimulation([...nodes.filter(isPlaced), ...free])
    .stop()
    .force(
      "link",
      forceLink<CodeMapLayoutNode, CodeMapEdge>(links)
        .id(({ node }) => node.id)
        .distance(({ weight }) => radius * (0.6 - 0.3 * share(weight)))
        .strength(({ weight }) => pull * (0.15 + 0.6 * share(weight))),
    )
    .force(
      "charge",
      forceManyBody()
        .strength(Math.max(-4000, -4.6 * radius))
        .distanceMax(0.6 * radius),
    )
    .force("x", forceX(centreX).strength(0.06))
    .force("y", forceY(centreY).strength(0.06))
    .force(
      "collide",
      forceCollide<CodeMapLayoutNode>(({ renderRadius }) => Math.max(LABEL_REACH, renderRadius + 24)),
    )
    .tick(TICKS);
  for (const node of free)
    Object.assign(node, { fx: node.x, fy: node.y, vx: 0, vy: 0, isSettlePinned: true });
  return true;
}

/** Returns a function that compares an edge's weight with the largest one, from 0 to 1. */
export function weightScale(edges: CodeMapEdge[]): (weight: number) => number {
  const most = edges.reduce((largest, { weight }) => Math.max(largest, weight), 1);
  return (weight) => Math.sqrt(weight / most);
}

export function boxAround(nodes: CodeMapLayoutNode[], padding: number): Box {
  const reach = ({ renderRadius }: CodeMapLayoutNode) => Math.max(LABEL_REACH, renderRadius);
  return {
    left: Math.min(...nodes.map((node) => node.x - reach(node))) - padding,
    right: Math.max(...nodes.map((node) => node.x + reach(node))) + padding,
    top: Math.min(...nodes.map(({ y, renderRadius }) => y - renderRadius)) - padding,
    bottom: Math.max(...nodes.map(({ y, renderRadius }) => y + renderRadius + LABEL_HEIGHT)) + padding,
  };
}

/**
 * Places the nodes of the shown area ("focal"), and around them those of other areas ("context"). Nodes that
 * are already shown keep their position, except context nodes that the user hasn't moved.
 */
export function layOut(
  { nodes: entries, edges }: CodeMapProjection,
  before: CodeMapLayoutNode[],
  width: number,
  height: number,
) {
  const shown = entries.filter(({ role }) => role !== "hull");
  const most = Math.max(16, ...shown.map(({ role, node }) => (role === "focal" ? node.memberFileCount : 0)));
  const nodes = shown.map((entry): CodeMapLayoutNode => {
    const old = before.find(({ node }) => node.id === entry.node.id);
    const renderRadius =
      entry.role === "context" ? 14 : 6 + 30 * Math.sqrt(entry.node.memberFileCount / most);
    const kept = old &&
      (old.role === "focal" || old.isPinned) && {
        x: old.x,
        y: old.y,
        isPinned: old.isPinned,
        isSettlePinned: true,
      };
    return { x: 0, y: 0, ...entry, ...kept, renderRadius };
  });
  const members = nodes.filter(({ role }) => role === "focal");
  const hasSettled = seedCircleLayout(members, edges, width, height);
  placeContext(
    nodes.filter((node) => node.role === "context" && !isPlaced(node)),
    edges,
    boxAround(members, CONTEXT_GAP),
  );
  return { nodes, hasSettled };
}

/** Areas that use the shown one are placed on its left, and areas that it uses on its right. */
function placeContext(context: CodeMapLayoutNode[], edges: CodeMapEdge[], box: Box): void {
  const usesFocus = ({ node: { id } }: CodeMapLayoutNode) =>
    edges.reduce(
      (sum, { source, target, weight }) => sum + (source === id ? weight : target === id ? -weight : 0),
      0,
    ) > 0;
  for (const isLeft of [true, false]) {
    const column = context.filter((node) => usesFocus(node) === isLeft);
    const row = Math.min(CONTEXT_ROW, Math.max(70, (box.bottom - box.top - 2 * CONTEXT_GAP) / column.length));
    column.forEach((node, at) => {
      node.x = isLeft ? box.left : box.right;
      node.y = (box.top + box.bottom) / 2 + (at - (column.length - 1) / 2) * row;
    });
  }
}

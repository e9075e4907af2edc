import { graphlib, layout } from "@dagrejs/dagre";
import { NODE_HEIGHT, NODE_WIDTH } from "./graphSizes";

const PADDING = 40;

/**
 * For each task, the indexes of its dependencies in the same list. Indexes are used because ids such as "constructor"
 * break the layout library.
 */
export type GraphShape = number[][];

export interface GraphLayout {
  boxes: { left: number; top: number }[];
  width: number;
  height: number;
}

export function layoutTaskGraph(shape: GraphShape): GraphLayout {
  const graph = new graphlib.Graph();
  graph.setGraph({ rankdir: "LR", nodesep: 40, ranksep: 80 });
  graph.setDefaultEdgeLabel(() => ({}));
  for (const index of shape.keys()) graph.setNode(String(index), { width: NODE_WIDTH, height: NODE_HEIGHT });
  for (const [to, dependencies] of shape.entries())
    for (const from of dependencies) graph.setEdge(String(from), String(to));
  layout(graph);
  const boxes = shape.map((_, index) => {
    const { x, y } = graph.node(String(index));
    return { left: x - NODE_WIDTH / 2 + PADDING, top: y - NODE_HEIGHT / 2 + PADDING };
  });
  return {
    boxes,
    width: Math.max(...boxes.map(({ left }) => left)) + NODE_WIDTH + PADDING,
    height: Math.max(...boxes.map(({ top }) => top)) + NODE_HEIGHT + PADDING,
  };
}

/*
 * Draws the placed nodes and the edges between them, in layout coordinates. It keeps no state:
 * lookup, highlighting and line strengths are worked out from the props on each render. The frame
 * of the area comes first, then the edges, then the nodes, because later SVG elements cover
 * earlier ones. The canvas relies on the `data-node` attribute set here to tell which node an
 * event belongs to.
 */
import { memo } from "react";
import type { CodeMapEdge, CodeMapProjection } from "../../../contract";
import styles from "./canvas.module.css";
import { EDGE_COLOURS, levelColour } from "./colours";
import { boxAround, type CodeMapLayoutNode, weightScale } from "./layout";

const LINE_LETTERS = 16;
/**
 * How far an arrow bends sideways, as a share of the distance between its nodes.
 */
const BENDS = { uses: 0.07, imports: 0.07, calls: 0.13, "uses-class": 0.19 };

interface Props {
  projection: CodeMapProjection;
  nodes: CodeMapLayoutNode[];
  selectedId: string | null;
}

/** Uses the layout's own coordinates, so that panning and zooming don't redraw anything. */
export const Drawing = memo(({ projection, nodes, selectedId }: Props) => {
  const byId = new Map(nodes.map((entry) => [entry.node.id, entry]));
  // An edge can name a node that wasn't laid out, such as the hull, and has no end to draw to
  // then.
  const edges = projection.edges.filter(({ source, target }) => byId.has(source) && byId.has(target));
  const isOfSelected = ({ source, target }: CodeMapEdge) => source === selectedId || target === selectedId;
  // The selected node and its direct neighbours. Without a selection the set holds only `null`,
  // which matches no node.
  const lit = new Set([
    selectedId,
    ...edges.filter(isOfSelected).flatMap(({ source, target }) => [source, target]),
  ]);
  // The scale is a square root, so light edges stay visible: a weight of 4 beside a largest one of
  // 16 gives 0.5.
  const share = weightScale(edges);
  // With more edges, those with little weight are drawn fainter.
  const faintest = Math.max(0.1, Math.min(0.5, 14 / edges.length));
  const hull = projection.nodes.find(({ role }) => role === "hull")?.node;
  const members = nodes.filter(({ role }) => role === "focal");
  // Without focal nodes this box has infinite sides, so the hull is only drawn if there are
  // members.
  const box = boxAround(members, 20);
  return (
    <>
      {hull && members.length > 0 && (
        <g className={styles.hull}>
          <rect x={box.left} y={box.top} width={box.right - box.left} height={box.bottom - box.top} rx={20} />
          <text x={box.left + 12} y={box.top - 8}>
            {hull.label}
          </text>
        </g>
      )}
      {edges.map((edge) => {
        const [source, target] = [byId.get(edge.source), byId.get(edge.target)];
        const weight = share(edge.weight);
        // With 56 edges `faintest` is 0.25, so an edge with a share of 0.5 gets 0.525. Once a node
        // is selected, its own edges get 0.9 and the others at most 0.1, whatever their weight.
        const opacity = !selectedId
          ? faintest + (0.8 - faintest) * weight
          : isOfSelected(edge)
            ? 0.9
            : Math.min(0.1, faintest / 2);
        // The kind is part of the key, since the same two nodes can be joined by edges of several
        // kinds.
        return (
          <path
            key={`${edge.source} ${edge.target} ${edge.kind}`}
            className={styles.edge}
            d={source && target && arrow(source, target, BENDS[edge.kind])}
            style={{ stroke: EDGE_COLOURS[edge.kind], strokeWidth: 1 + 2 * weight, opacity }}
          />
        );
      })}
      {nodes.map(({ node, role, x, y, renderRadius }) => (
        // biome-ignore lint/a11y/useSemanticElements: a drawing has no buttons
        <g
          key={node.id}
          role="button"
          tabIndex={0}
          aria-label={node.label}
          aria-pressed={node.id === selectedId}
          data-node={node.id}
          data-role={role}
          data-lit={lit.has(node.id) || undefined}
          className={styles.node}
          transform={`translate(${x} ${y})`}
          style={{ color: levelColour(node.level) }}
        >
          <circle className={styles.halo} r={renderRadius + 6} />
          <circle className={styles.disc} r={renderRadius} />
          {linesOf(node.label).map((line, at) => (
            <text key={at === 0 ? "first" : "second"} y={renderRadius + 17 + 14 * at}>
              {line}
            </text>
          ))}
        </g>
      ))}
    </>
  );
});

/** Arrows are curved, so that several arrows between the same two nodes don't cover each other. */
function arrow(from: CodeMapLayoutNode, to: CodeMapLayoutNode, bend: number): string {
  // The control point lies beside the middle of the line. From (0, 0) to (100, 0) with a bend of
  // 0.13 it is (50, 13), and for the opposite direction (50, -13), so arrows there and back bend
  // to different sides.
  const x = (from.x + to.x) / 2 - (to.y - from.y) * bend;
  const y = (from.y + to.y) / 2 + (to.x - from.x) * bend;
  // Gives a point 3 units outside the node's disc, in the direction of the control point, so that
  // the curve meets the rim straight on. `beyond` goes further out from there, turned by `turn`
  // radians.
  const rim = (node: CodeMapLayoutNode, beyond: number, turn = 0) => {
    const angle = Math.atan2(y - node.y, x - node.x);
    const reach = node.renderRadius + 3;
    const along = (of: (angle: number) => number) => of(angle) * reach + of(angle + turn) * beyond;
    return `${(node.x + along(Math.cos)).toFixed(1)} ${(node.y + along(Math.sin)).toFixed(1)}`;
  };
  // First the curve, then the head: from one barb to the tip at the target's rim and on to the
  // other barb.
  return `M${rim(from, 0)}Q${x} ${y} ${rim(to, 0)}M${rim(to, 8, 0.45)}L${rim(to, 0)}L${rim(to, 8, -0.45)}`;
}

/** Splits a label into at most two lines, between words or between the parts of a file's name. */
function linesOf(label: string): string[] {
  if (label.length <= LINE_LETTERS) return [label];
  // One letter more than fits is searched, so a space right after a full line still counts as a
  // break. "CodeMapDegradedBanner" can break at 4, 7 and 15, and the last one gives
  // "CodeMapDegraded" and "Banner".
  const breaks = [...label.slice(0, LINE_LETTERS + 1).matchAll(/(?<=[ _/-])|(?<=[a-z])(?=[A-Z.])/g)];
  // A label without any break is cut after 16 letters.
  const at = breaks.at(-1)?.index || LINE_LETTERS;
  const rest = label.slice(at);
  return [
    label.slice(0, at).trim(),
    rest.length > LINE_LETTERS ? `${rest.slice(0, LINE_LETTERS - 1)}…` : rest,
  ];
}

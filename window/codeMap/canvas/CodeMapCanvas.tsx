/*
 * Shows one level of the code map as an SVG that can be panned and zoomed, with nodes that can be
 * dragged, selected and opened. A new projection first passes through `layOut`, and only the
 * result, stored together with its projection, is drawn. Nodes keep layout coordinates, while the
 * camera's offset and zoom are applied to the group around them. Pointer and key handlers find
 * their node through the `data-node` attribute that `Drawing` sets. Positions are reported to the
 * parent after a layout that placed new nodes and after a node was dragged.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import type { CodeMapPosition, CodeMapProjection } from "../../../contract";
import styles from "./canvas.module.css";
import { Drawing } from "./Drawing";
import { boxAround, type CodeMapLayoutNode, layOut } from "./layout";
import { type CodeMapCanvasControls, useCamera, useSize } from "./useCamera";

/** The selected node's position, in pixels from the canvas's top left corner. */
export interface CodeMapCardAnchor {
  nodeId: string;
  x: number;
  y: number;
  /**
   * Scaled by the zoom, as the position is: a radius of 20 at zoom 1.5 gives 30.
   */
  radius: number;
  canvasWidth: number;
  canvasHeight: number;
}

interface Props {
  projection: CodeMapProjection;
  selectedId: string | null;
  onCardAnchorChange(anchor: CodeMapCardAnchor): void;
  onSelectNode(id: string): void;
  onClearSelection(): void;
  onDrillNode(id: string): void;
  onNavigateUp(): void;
  /**
   * Called with the focal nodes and those that the user has moved. Other context nodes are left
   * out, since each layout places them anew.
   */
  onPositionsSettled(positions: CodeMapPosition[]): void;
  controlsRef: Ref<CodeMapCanvasControls>;
  onZoomChange(level: number): void;
  children: ReactNode;
}

/** If the pointer moves less than this, a press is a click and not a drag. */
const DRAG_PX = 4;

/**
 * The event's target is usually a circle or a text inside the node's group, so the search goes
 * upwards. Beside the nodes, the result is undefined.
 */
const nodeIdAt = ({ target }: { target: EventTarget }) =>
  (target as Element).closest<SVGElement>("[data-node]")?.dataset.node;

export function CodeMapCanvas({
  projection,
  selectedId,
  controlsRef,
  children,
  onCardAnchorChange,
  onZoomChange,
  ...on
}: Props) {
  const frame = useRef<HTMLDivElement>(null);
  const surface = useRef<SVGSVGElement>(null);
  const size = useSize(frame);
  // Nodes and projection change in one step, so the edges of a new level are never drawn with the
  // nodes of the old one.
  const [layout, setLayout] = useState({ projection, nodes: [] as CodeMapLayoutNode[] });
  const { nodes } = layout;
  // This is the level that is drawn now. During a change, `projection.focusId` is already the next
  // one.
  const { focusId } = layout.projection;
  const { camera, panBy, controls } = useCamera(
    surface,
    size,
    nodes.length ? boxAround(nodes, 48) : null,
    focusId,
  );
  useImperativeHandle(controlsRef, () => controls);
  useEffect(() => onZoomChange(camera.zoom), [camera.zoom, onZoomChange]);

  // The level is a parameter because, right after a layout, `focusId` still holds the level of the
  // render before.
  const report = (level: string | null, placed: CodeMapLayoutNode[]) =>
    on.onPositionsSettled(
      placed
        .filter(({ role, isPinned }) => role === "focal" || isPinned)
        .map(({ node, x, y }) => ({ focusId: level, nodeId: node.id, x, y })),
    );

  const hasSize = size.width > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new size moves the camera, not the nodes
  useLayoutEffect(() => {
    // Without a measured size there is no centre to place the nodes around. The effect runs again
    // once `hasSize` turns true.
    if (!hasSize) return;
    // Old positions are only handed on within the same level, so a refreshed projection keeps its
    // nodes in place and another level starts afresh.
    const isSameLevel = projection.focusId === focusId;
    const settled = layOut(projection, isSameLevel ? nodes : [], size.width, size.height);
    // The node that has the keyboard focus will be removed, so the canvas takes the focus.
    if (!isSameLevel && surface.current?.contains(document.activeElement)) surface.current.focus();
    setLayout({ projection, nodes: settled.nodes });
    // If all focal nodes already had a place, there is nothing new to report.
    if (settled.hasSettled) report(projection.focusId, settled.nodes);
  }, [projection, hasSize]);

  const selected = nodes.find(({ node }) => node.id === selectedId);
  const { x, y, zoom } = camera;
  // Converts layout coordinates to pixels: with a camera offset of 100 and a zoom of 2, a node at
  // 50 is at 200. If the selected node isn't drawn, the last anchor stays as reported.
  useLayoutEffect(() => {
    if (!selected) return;
    onCardAnchorChange({
      nodeId: selected.node.id,
      x: x + selected.x * zoom,
      y: y + selected.y * zoom,
      radius: selected.renderRadius * zoom,
      canvasWidth: size.width,
      canvasHeight: size.height,
    });
  }, [selected, x, y, zoom, size, onCardAnchorChange]);

  // The current press, with no `id` if it began beside the nodes. It is a ref because a handler
  // must see the change at once, and no redraw depends on it.
  const press = useRef<{ id?: string; x: number; y: number; isDrag: boolean }>(null);
  function move({ clientX, clientY, pointerId, currentTarget }: PointerEvent): void {
    const from = press.current;
    if (!from) return;
    const [dx, dy] = [clientX - from.x, clientY - from.y];
    // A move of 3 by 2 pixels (3.6) is still a click, while 3 by 3 (4.2) starts a drag. After
    // that, even the smallest step counts.
    if (!from.isDrag && Math.hypot(dx, dy) < DRAG_PX) return;
    // With the capture, moves and the release still arrive when the pointer is outside the canvas.
    // Otherwise `onPointerLeave` would end the drag.
    currentTarget.setPointerCapture(pointerId);
    // The start moves along with the pointer, so the next difference covers only the step since
    // this event.
    press.current = { id: from.id, x: clientX, y: clientY, isDrag: true };
    if (!from.id) {
      panBy(dx, dy);
      return;
    }
    // This ends the automatic fit, since the view would otherwise follow the dragged node.
    panBy(0, 0);
    // Pixels are divided by the zoom to get layout units: 30 pixels at zoom 1.5 move the node by
    // 20. `isPinned` makes later layouts of this level keep its place.
    const moved = (one: CodeMapLayoutNode) => ({
      ...one,
      x: one.x + dx / zoom,
      y: one.y + dy / zoom,
      isPinned: true,
    });
    // Several moves can come before the next render, so each one builds on the latest nodes and
    // not on those of this render.
    setLayout((now) => ({
      ...now,
      nodes: now.nodes.map((one) => (one.node.id === from.id ? moved(one) : one)),
    }));
  }

  // Dragging a node reports the positions, a click on a node selects it, and a click beside the
  // nodes clears the selection. Nothing more happens after panning.
  function release(): void {
    const from = press.current;
    press.current = null;
    if (!from) return;
    if (from.isDrag && from.id) report(focusId, nodes);
    else if (from.id) on.onSelectNode(from.id);
    else if (!from.isDrag) on.onClearSelection();
  }

  // Keys that do nothing here return early and go on to outer handlers. That includes Escape when
  // no node is selected.
  function takeKey(event: KeyboardEvent): void {
    const id = nodeIdAt(event);
    if (event.key === "Escape" && selectedId) on.onClearSelection();
    else if (event.key === "Enter" && id) on.onDrillNode(id);
    else if (event.key === " " && id) on.onSelectNode(id);
    else return;
    // Without this, the space bar could also scroll the page.
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <div ref={frame} className={styles.frame}>
      {/* biome-ignore lint/a11y/noSvgWithoutTitle: its nodes have names, and a title would be a tooltip over all of it */}
      <svg
        ref={surface}
        tabIndex={-1}
        className={styles.surface}
        onPointerDown={(event) => {
          if (event.button === 0)
            press.current = { id: nodeIdAt(event), x: event.clientX, y: event.clientY, isDrag: false };
        }}
        onPointerMove={move}
        onPointerUp={release}
        onPointerLeave={() => {
          // A press that leaves the canvas before it became a drag is dropped, so a later release
          // doesn't count as a click.
          press.current = null;
        }}
        onDoubleClick={(event) => {
          const id = nodeIdAt(event);
          if (id) on.onDrillNode(id);
          else on.onNavigateUp();
        }}
        onKeyDown={takeKey}
      >
        <g transform={`translate(${x} ${y}) scale(${zoom})`}>
          <Drawing projection={layout.projection} nodes={nodes} selectedId={selected ? selectedId : null} />
        </g>
      </svg>
      {children}
    </div>
  );
}

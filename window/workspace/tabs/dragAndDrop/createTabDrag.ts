/*
 * Turns the drag events of a tab strip into a drop target, and that target into a move on the
 * drop. The dragover handlers pass their choice to `aim`, which stores it and redraws the markers;
 * `drop` reads it back. `own` is set only in the strip where the drag began, so a drag from
 * elsewhere is recognised by its data type and can aim only at the end of the strip. Events bubble
 * from a tab through its group to the strip, and `lastPoint` lets the first handler that counts a
 * move decide.
 */
import { axisRect, coordinateOf, greatestEnd } from "./axis";
import { setTabDragImage } from "./dragImage";
import { applyDropMarkers } from "./dropMarkers";
import {
  elementsWith,
  findDropTarget,
  GROUP_ID,
  resolveTabDropTarget,
  TAB_ID,
  type TabDropTarget,
} from "./dropTargets";
import { createGroupOpener } from "./groupOpener";
import { scrollAtEdges } from "./scrollAtEdges";
import {
  carriesTab,
  inFlightTabDrag,
  readTabDragPayload,
  setInFlightTabDrag,
  TAB_DRAG_MIME,
  type TabDragPayload,
} from "./tabDragPayload";
import { placeOfDroppedTab } from "./tabMoves";
import type { DragProps, StripDragEvent, TabDragOptions } from "./useTabDragDrop";

/** Smaller pointer moves don't change where the tab would be dropped. */
const COUNTED_MOVE_PX = 2;

/** The drag and drop handlers of one tab strip. `options` is a function, so that they always read the current tabs. */
export function createTabDrag(options: () => TabDragOptions, setDragging: (isDragging: boolean) => void) {
  /** the drag that started in this strip */
  let own: TabDragPayload | null = null;
  let target: TabDropTarget | null = null;
  let lastPoint: { x: number; y: number } | null = null;
  const opener = createGroupOpener((groupId) => options().onToggleCollapsed(groupId));
  const strip = () => options().tabsContainerRef.current;

  // `own` covers a drag from this strip, the shared payload one from another strip in the window.
  // With neither, the markers are only cleared.
  function aim(newTarget: TabDropTarget | null): void {
    target = newTarget;
    const element = strip();
    if (element) applyDropMarkers(element, options(), own ?? inFlightTabDrag(), target);
  }

  function end(): void {
    opener.cancel();
    // Must come before `aim(null)`, or the dragged element would be marked as the source again.
    // `drop` clears the shared payload beforehand for the same reason.
    own = null;
    aim(null);
    setDragging(false);
  }

  // The point is replaced only by a move that counts, so slow moves add up: after x = 100, 101 is
  // ignored and 102 counts. A second call for the same event returns false.
  function isCounted({ clientX: x, clientY: y }: StripDragEvent): boolean {
    const hasMoved =
      !lastPoint ||
      Math.abs(x - lastPoint.x) >= COUNTED_MOVE_PX ||
      Math.abs(y - lastPoint.y) >= COUNTED_MOVE_PX;
    if (hasMoved) lastPoint = { x, y };
    return hasMoved;
  }

  /**
   * Accepts the drag. The event goes on to the strip, which scrolls at its edges. There `isCounted` is false,
   * so the drop target stays.
   */
  function accept(event: StripDragEvent): void {
    event.preventDefault();
    event.dataTransfer.dropEffect = "move";
  }

  const start = (event: StripDragEvent, payload: Omit<TabDragPayload, "sourcePaneId">) => {
    // Dragging a tab mustn't also drag its group.
    event.stopPropagation();
    // Cancels the browser's drag before any state is set.
    if (event.button !== 0) return event.preventDefault();
    const { dataTransfer, currentTarget } = event;
    own = { ...payload, sourcePaneId: options().paneId };
    // Forgets the previous drag, so that the first move of this one counts wherever it is.
    lastPoint = null;
    setInFlightTabDrag(own);
    dataTransfer.effectAllowed = "move";
    dataTransfer.setData(TAB_DRAG_MIME, JSON.stringify(own));
    setTabDragImage(dataTransfer, currentTarget);
    // There's no target yet, but this already marks the dragged element as the source.
    aim(null);
    setDragging(true);
  };

  function drop(event: StripDragEvent): void {
    event.preventDefault();
    // Without this, the handler on the strip would run for the same drop.
    event.stopPropagation();
    const payload = readTabDragPayload(event.dataTransfer);
    // `end` clears `target`, so it's kept here first.
    const aimed = target;
    setInFlightTabDrag(null);
    end();
    if (!payload || !aimed) return;
    const { paneId, moveTab, moveTabToPane, moveGroupToPane, moveGroupBeside } = options();
    // A payload without a source pane counts as one from this pane. Between panes the aimed place
    // isn't used: the tab or group is just handed over to this pane.
    const { id, type, sourcePaneId = paneId } = payload;
    if (sourcePaneId !== paneId)
      return type === "tab" ? moveTabToPane(id, paneId) : moveGroupToPane(id, paneId);
    if (type === "tab") {
      const { index, groupId } = placeOfDroppedTab(options(), aimed);
      // A group can only land beside another group. With any other target its drop moves nothing.
      moveTab(id, index, groupId);
    } else if (aimed.type === "group") moveGroupBeside(id, aimed.id, aimed.position);
  }

  function overTab(event: StripDragEvent, tabId: string): void {
    if (own?.type !== "tab") return;
    accept(event);
    if (!isCounted(event)) return;
    const { axis } = options();
    const coordinate = coordinateOf(event, axis);
    if (own.id !== tabId) {
      const { centre } = axisRect(event.currentTarget.getBoundingClientRect(), axis);
      return aim({ type: "tab", id: tabId, position: coordinate < centre ? "left" : "right" });
    }
    // Over the dragged tab itself, the nearest of its siblings becomes the target. If it has none,
    // the previous target stays.
    const found = findDropTarget(
      otherFaces(siblingsOf(event.currentTarget), tabId),
      TAB_ID,
      coordinate,
      axis,
    );
    if (found) aim({ type: "tab", ...found });
  }

  function overGroup(event: StripDragEvent, groupId: string): void {
    if (!own) return;
    accept(event);
    if (!isCounted(event)) return;
    const { axis, tabs, groups } = options();
    const coordinate = coordinateOf(event, axis);
    const element = event.currentTarget;
    if (own.id === groupId) {
      // Over the dragged group itself, the nearest other group is the target, as in `overTab`.
      const others = elementsWith(strip() ?? element, GROUP_ID).filter((group) => group !== element);
      const found = findDropTarget(others, GROUP_ID, coordinate, axis);
      if (found) aim({ type: "group", ...found });
      return;
    }
    if (own.type === "tab") {
      if (groups.some(({ id, isCollapsed }) => id === groupId && isCollapsed)) opener.openSoon(groupId);
      const faces = otherFaces(element, own.id);
      if (faces.length > 0) {
        const found = findDropTarget(faces, TAB_ID, coordinate, axis);
        // If the last other tab takes up 100 to 200, a pointer at 190 aims at its right side and
        // one at 210 at the end of the group.
        const isBehind = coordinate > greatestEnd(faces, axis);
        return aim(isBehind || !found ? { type: "end", groupId } : { type: "tab", ...found });
      }
      // No other tab is shown in this group and the dragged one already belongs to it, so there's
      // no place to offer.
      if (tabs.some(({ id, groupId: ownGroup }) => id === own?.id && ownGroup === groupId)) return aim(null);
    }
    const { centre } = axisRect(element.getBoundingClientRect(), axis);
    aim({ type: "group", id: groupId, position: coordinate < centre ? "left" : "right" });
  }

  function overUngrouped(event: StripDragEvent): void {
    if (own?.type !== "tab") return;
    accept(event);
    if (!isCounted(event)) return;
    const { axis } = options();
    const coordinate = coordinateOf(event, axis);
    const faces = otherFaces(event.currentTarget, own.id);
    // Without other faces the greatest end is -Infinity, so every coordinate lies behind it and
    // the target is the end.
    const found =
      coordinate > greatestEnd(faces, axis) ? null : findDropTarget(faces, TAB_ID, coordinate, axis);
    aim(found ? { type: "tab", ...found } : { type: "end", groupId: null });
  }

  function overEnd(event: StripDragEvent, groupId: string | null): void {
    if (own?.type !== "tab") return;
    accept(event);
    if (isCounted(event)) aim({ type: "end", groupId });
  }

  function overStrip(event: StripDragEvent): void {
    accept(event);
    if (!carriesTab(event.dataTransfer)) return;
    if (!own) {
      // Dragover repeats even while the pointer rests, so the markers are redrawn only if the
      // target changes.
      if (target?.type !== "end") aim({ type: "end", groupId: null });
      return;
    }
    const { axis } = options();
    // Stands before the `isCounted` check, because scrolling must go on while the pointer rests at
    // an edge.
    scrollAtEdges(event.currentTarget, coordinateOf(event, axis), axis);
    if (isCounted(event))
      aim(resolveTabDropTarget(event.currentTarget, own, coordinateOf(event, axis), axis));
  }

  const startAs = (id: string, type: TabDragPayload["type"]): DragProps => ({
    draggable: true,
    onDragStart: (event) => start(event, { id, type }),
  });

  return {
    getTabDragProps: (tabId: string): DragProps => ({
      ...startAs(tabId, "tab"),
      onDragOver: (event) => overTab(event, tabId),
      onDrop: drop,
    }),
    getGroupDragProps: (groupId: string): DragProps => ({
      ...startAs(groupId, "group"),
      onDragOver: (event) => overGroup(event, groupId),
      onDragLeave: (event) => {
        // Dragleave also fires when the pointer moves onto a child of the group. Only leaving the
        // group itself stops its timer, and the id protects a timer that another group has started
        // meanwhile.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) opener.cancel(groupId);
      },
      onDrop: drop,
    }),
    getEndDropZoneProps: (groupId: string | null) => ({
      onDragOver: (event: StripDragEvent) => overEnd(event, groupId),
      onDrop: drop,
    }),
    getUngroupedDropZoneProps: (): DragProps => ({ onDragOver: overUngrouped, onDrop: drop }),
    containerProps: {
      onDragOver: overStrip,
      onDrop: drop,
      onDragLeave: (event: StripDragEvent) => {
        // Handles only drags from elsewhere; `followPointer` clears the target of this strip's own
        // drags.
        if (!own && !event.currentTarget.contains(event.relatedTarget as Node | null)) aim(null);
      },
    } satisfies DragProps,
    /** Called for every drag move in the document. Clears the drop target when the pointer has left the strip. */
    followPointer: ({ clientX: x, clientY: y }: globalThis.DragEvent) => {
      if (!own || !target) return;
      const rect = strip()?.getBoundingClientRect();
      // Points on the border still count as inside.
      if (rect && x >= rect.left && x <= rect.right && y >= rect.top && y <= rect.bottom) return;
      opener.cancel();
      aim(null);
    },
    end,
  };
}

const otherFaces = (root: Element, tabId: string): Element[] =>
  elementsWith(root, TAB_ID).filter((face) => face.getAttribute(TAB_ID) !== tabId);

/** The element around a tab's siblings: its group, or the area of tabs without a group. */
const siblingsOf = (face: Element): Element => face.closest(`[${GROUP_ID}], [data-ungrouped-zone]`) ?? face;

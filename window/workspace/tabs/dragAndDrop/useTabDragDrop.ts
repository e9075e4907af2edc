/*
 * Ties the drag handlers of a strip to React and to the document. The handlers are created once
 * and read the latest options through a ref, so a drag keeps its state when the tabs render again.
 * Document listeners cover what the strip's own events miss: the pointer leaving the strip, and a
 * drag that ends without a drop here.
 */
import { type ComponentProps, type DragEvent, type RefObject, useEffect, useRef, useState } from "react";
import type { TabActions } from "../../../chat";
import type { Axis } from "./axis";
import { createTabDrag } from "./createTabDrag";
import type { TabsInOrder } from "./dropMarkers";
import type { Side } from "./dropTargets";
import { setInFlightTabDrag } from "./tabDragPayload";

export type DragProps = Pick<
  ComponentProps<"div">,
  "draggable" | "onDragStart" | "onDragEnd" | "onDragOver" | "onDragLeave" | "onDrop"
>;

export interface TabDragOptions
  extends TabsInOrder,
    Pick<TabActions, "moveTab" | "moveTabToPane" | "moveGroupToPane"> {
  paneId: string;
  axis: Axis;
  tabsContainerRef: RefObject<HTMLElement | null>;
  moveGroupBeside: (groupId: string, otherId: string, side: Side) => void;
  onToggleCollapsed: (groupId: string) => void;
}

/**
 * Lets the user drag tabs and groups within a strip and to other strips. Drop markers are set directly on the
 * elements, so that moving the pointer renders nothing.
 */
export function useTabDragDrop(options: TabDragOptions) {
  const latest = useRef(options);
  latest.current = options;
  const [isDragging, setDragging] = useState(false);
  const [drag] = useState(() => createTabDrag(() => latest.current, setDragging));

  useEffect(() => {
    const leaveStrip = (event: globalThis.DragEvent) => drag.followPointer(event);
    const end = () => {
      // Cleared before `drag.end()`, which would otherwise mark the dragged element once more.
      setInFlightTabDrag(null);
      drag.end();
    };
    // Listens in the capture phase, so a handler that stops the event can't hide the move.
    document.addEventListener("dragover", leaveStrip, true);
    document.addEventListener("dragend", end);
    return () => {
      document.removeEventListener("dragover", leaveStrip, true);
      document.removeEventListener("dragend", end);
      drag.end();
    };
  }, [drag]);

  return { ...drag, isDragging };
}

export type StripDragEvent = DragEvent<HTMLElement>;

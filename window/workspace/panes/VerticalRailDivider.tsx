/*
 * Changes the width of a pane's tab rail by pointer or keyboard. Moves and key presses apply a
 * width at once without persisting it, and the end of the gesture persists the last one. Both go
 * through `change`, which notes in `hasMoved` whether a width is still to be stored.
 */
import { type KeyboardEvent, useRef, useState } from "react";
import { clampRailWidth, DEFAULT_RAIL_WIDTH, MAX_RAIL_WIDTH, MIN_RAIL_WIDTH } from "../../../contract";
import { useSetVerticalTabRailWidth, useVerticalTabRailWidth } from "../../core";
import { useTranslation } from "../../i18n";
import styles from "./VerticalRailDivider.module.css";

const KEY_STEP_PX = 16;

/** Resizes the rail, the column with a pane's tabs. The width is stored when the drag ends. */
export function VerticalRailDivider({ paneId }: { paneId: string }) {
  const { t } = useTranslation();
  const divider = useRef<HTMLDivElement>(null);
  const width = useVerticalTabRailWidth(paneId);
  const setWidth = useSetVerticalTabRailWidth();
  /** the pointer's position and the rail's width when the drag started */
  const [drag, setDrag] = useState<{ x: number; width: number } | null>(null);
  const hasMoved = useRef(false);

  // Half of the parent's width, rounded down: 601 px gives 300. Without an element or a width, the
  // result is 0 and the general maximum applies.
  const widest = () => Math.floor((divider.current?.parentElement?.clientWidth ?? 0) / 2) || MAX_RAIL_WIDTH;
  const change = (next: number, persist: boolean) => {
    hasMoved.current = !persist;
    setWidth(paneId, next, { persist, maxWidth: widest() });
  };
  // Storing resets `hasMoved`, so a key released before the blur stores once, and a key that
  // changed nothing stores nothing.
  const store = () => hasMoved.current && change(width, true);

  const press = (event: KeyboardEvent) => {
    // Starts from a width that fits the pane now, since the stored one may date from a wider pane.
    const current = clampRailWidth(width, widest());
    const next = {
      ArrowLeft: current - KEY_STEP_PX,
      ArrowRight: current + KEY_STEP_PX,
      Home: MIN_RAIL_WIDTH,
      End: widest(),
    }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    // A held key repeats this, so storing waits for the key to be released.
    change(next, false);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a plain `<hr>` can't be moved
    <div
      ref={divider}
      role="separator"
      aria-orientation="vertical"
      aria-label={t("chat:panes.resizeTabRail")}
      aria-valuemin={MIN_RAIL_WIDTH}
      aria-valuemax={MAX_RAIL_WIDTH}
      aria-valuenow={width}
      title={t("chat:panes.resizeTabRailHint")}
      tabIndex={0}
      className={`${styles.divider} ${drag ? "active" : ""}`}
      data-testid="vertical-tab-rail-divider"
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        // Moves are added to this start: from x 300 and width 200, a pointer at 340 asks for 240.
        setDrag({ x: event.clientX, width: clampRailWidth(width, widest()) });
      }}
      onPointerMove={(event) => drag && change(drag.width + event.clientX - drag.x, false)}
      onLostPointerCapture={() => {
        // The capture is lost after a release as well as after a cancelled pointer, so both end
        // the drag here.
        setDrag(null);
        store();
      }}
      onDoubleClick={() => change(DEFAULT_RAIL_WIDTH, true)}
      onKeyDown={press}
      onKeyUp={store}
      onBlur={store}
    />
  );
}

/*
 * Shows a drawing in a modal over the window, where wheel, buttons, pointer and arrow keys change
 * a single `place` state of zoom and offset. The header shows that zoom as a percentage, and the
 * drawing gets it as a CSS transform. Opening and the reset button both measure the stage to find
 * a zoom at which the drawing fits. Dragging needs a press first, since a move without a grip does
 * nothing.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  useLayoutEffect,
  useRef,
  useState,
  type WheelEvent,
} from "react";
import { useTranslation } from "../../i18n";
import { CloseIcon, ExpandIcon, IconButton, MinusIcon, ModalPortal, PlusIcon, UndoIcon } from "../../kit";
import { CopyImageButton, DownloadButton } from "./DiagramButtons";
import { DiagramImage } from "./DiagramImage";
import styles from "./DiagramViewer.module.css";

/**
 * The zoom here is also the upper limit for the first placement: `placeWhole` only lowers it.
 */
const START = { zoom: 3, x: 0, y: 0 };
const MIN_ZOOM = 0.25;
const MAX_ZOOM = 10;
const clampZoom = (zoom: number) => Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, zoom));

/** Puts the drawing in the middle of the stage, with a smaller zoom if it wouldn't fit otherwise. */
function placeWhole(stage: Element | null): typeof START {
  const drawing = stage?.querySelector("svg");
  if (!stage || !drawing) return START;
  // A stage of 900 by 600 and a drawing of 600 by 300 give 1.5 and 2, so the zoom is 1.5. A
  // drawing of 100 by 100 would fit at 6 but stays at 3. `clientWidth` ignores CSS transforms, so
  // the current zoom doesn't distort the measurement.
  const fitting = Math.min(
    stage.clientWidth / drawing.clientWidth,
    stage.clientHeight / drawing.clientHeight,
  );
  // A stage without a size gives 0 or NaN, and then the starting zoom is used.
  return { ...START, zoom: clampZoom(Math.min(START.zoom, fitting || START.zoom)) };
}

const KEY_STEP = 60;
/**
 * The keys move the view, so the drawing goes the opposite way: ArrowRight shifts it 60 px to the
 * left.
 */
const MOVES: Record<string, [x: number, y: number]> = {
  ArrowLeft: [KEY_STEP, 0],
  ArrowRight: [-KEY_STEP, 0],
  ArrowUp: [0, KEY_STEP],
  ArrowDown: [0, -KEY_STEP],
};

/** A drawing over the whole window that can be moved and zoomed. */
export function DiagramViewer({ svg, onClose }: { svg: string; onClose(): void }) {
  const { t } = useTranslation();
  const [place, setPlace] = useState(START);
  const [isFullscreen, setFullscreen] = useState(false);
  /** while dragging: the offset between the pointer and the drawing */
  const grip = useRef<{ x: number; y: number }>(undefined);

  const stage = useRef<HTMLElement>(null);
  const showWhole = () => setPlace(placeWhole(stage.current));
  // Runs before the browser paints, so the drawing isn't seen at the starting zoom first.
  useLayoutEffect(() => setPlace(placeWhole(stage.current)), []);

  // Steps are added to the latest zoom, so that quick wheel events don't overwrite each other.
  const zoomBy = (step: number) => setPlace((now) => ({ ...now, zoom: clampZoom(now.zoom + step) }));
  const grab = (event: PointerEvent) => {
    if (event.button !== 0) return;
    // With x at 20 and the pointer at 300 the grip is -280; moving the pointer to 350 then puts x
    // at 70.
    grip.current = { x: place.x - event.clientX, y: place.y - event.clientY };
  };
  const drag = ({ clientX, clientY }: PointerEvent) => {
    // Read before the state update, because the updater may run after `release` has emptied the
    // ref.
    const { current } = grip;
    if (current) setPlace((now) => ({ ...now, x: clientX + current.x, y: clientY + current.y }));
  };
  // Also called when the pointer leaves the stage, so a button let go outside doesn't leave the
  // drawing stuck to the pointer.
  const release = () => {
    grip.current = undefined;
  };
  const moveByKey = (event: KeyboardEvent) => {
    const move = MOVES[event.key];
    if (!move) return;
    event.preventDefault();
    setPlace((now) => ({ ...now, x: now.x + move[0], y: now.y + move[1] }));
  };

  return (
    <ModalPortal onCancel={onClose} style={{ zIndex: 10001, padding: 0 }}>
      <div
        role="dialog"
        aria-modal="true"
        onKeyDown={moveByKey}
        aria-label={t("chat:mermaid.title")}
        className={styles.viewer}
        data-fullscreen={isFullscreen || undefined}
      >
        <div className={styles.header}>
          <span>{t("chat:mermaidCodeBlock.zoom", { percent: Math.round(place.zoom * 100) })}</span>
          <IconButton
            icon={MinusIcon}
            label={t("chat:mermaid.actions.zoomOut")}
            onClick={() => zoomBy(-0.25)}
          />
          <IconButton icon={PlusIcon} label={t("chat:mermaid.actions.zoomIn")} onClick={() => zoomBy(0.25)} />
          <IconButton icon={UndoIcon} label={t("chat:mermaid.actions.resetZoom")} onClick={showWhole} />
          <CopyImageButton svg={svg} />
          <DownloadButton svg={svg} />
          <IconButton
            icon={ExpandIcon}
            label={t(isFullscreen ? "common:buttons.exitFullscreen" : "common:buttons.fullscreen")}
            onClick={() => setFullscreen(!isFullscreen)}
          />
          <IconButton icon={CloseIcon} label={t("common:buttons.close")} onClick={onClose} />
        </div>
        <section
          ref={stage}
          aria-label={t("chat:mermaid.title")}
          className={styles.stage}
          onWheel={({ deltaY }: WheelEvent) => deltaY && zoomBy(deltaY > 0 ? -0.1 : 0.1)}
          onPointerDown={grab}
          onPointerMove={drag}
          onPointerUp={release}
          onPointerLeave={release}
        >
          <DiagramImage
            svg={svg}
            style={{ transform: `translate(${place.x}px, ${place.y}px) scale(${place.zoom})` }}
          />
        </section>
      </div>
    </ModalPortal>
  );
}

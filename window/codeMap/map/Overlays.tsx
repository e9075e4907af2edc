/*
 * Provides the controls that lie over the canvas. The zoom controls hold no zoom of their own:
 * they send commands through the ref and show the level passed back to them. The legend is derived
 * from the edges on display, and the view toggle reads and writes the project's mode in the view
 * store.
 */
import type { RefObject } from "react";
import type { CodeMapEdge, CodeMapViewMode } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ExpandIcon, IconButton, MinusIcon, PlusIcon, Segmented } from "../../kit";
import { EDGE_COLOURS } from "../canvas/colours";
import { type CodeMapCanvasControls, MAX_ZOOM, MIN_ZOOM } from "../canvas/useCamera";
import { useCodeMapViewStore } from "./codeMapViewStore";
import styles from "./overlays.module.css";

/**
 * A factor, not a difference: zooming in multiplies by it and zooming out divides by it, so 1
 * becomes 1.3 and then 1 again. The limits break this symmetry: from 3.5, zooming in stops at 4,
 * and zooming out then gives about 3.08.
 */
const ZOOM_STEP = 1.3;
const tooltip = { direction: "left" } as const;

export function ZoomControls({
  zoom,
  controls,
}: {
  zoom: number;
  controls: RefObject<CodeMapCanvasControls | null>;
}) {
  const { t } = useTranslation();
  // The optional calls do nothing as long as the ref is empty. The slider has the camera's own
  // limits and is linear between them, so a zoom of 1 lies about a fifth of the way along.
  return (
    <div className={`${styles.overlay} ${styles.zoom}`}>
      <IconButton
        icon={ExpandIcon}
        tooltip={tooltip}
        label={t("common:codeMap.recenterTitle")}
        onClick={() => controls.current?.fit()}
      />
      <IconButton
        icon={PlusIcon}
        tooltip={tooltip}
        label={t("common:codeMap.zoomInTitle")}
        onClick={() => controls.current?.zoomBy(ZOOM_STEP)}
      />
      <input
        type="range"
        title={t("common:codeMap.zoomTitle")}
        aria-label={t("common:codeMap.zoomTitle")}
        min={MIN_ZOOM}
        max={MAX_ZOOM}
        step={0.01}
        value={zoom}
        onChange={({ target }) => controls.current?.setZoom(target.valueAsNumber)}
      />
      <IconButton
        icon={MinusIcon}
        tooltip={tooltip}
        label={t("common:codeMap.zoomOutTitle")}
        onClick={() => controls.current?.zoomBy(1 / ZOOM_STEP)}
      />
    </div>
  );
}

export function Legend({ edges }: { edges: CodeMapEdge[] }) {
  const { t } = useTranslation();
  // Without edges there is no legend at all, rather than an empty box.
  if (edges.length === 0) return null;
  // The set keeps each kind once, in the order of its first edge, which also makes the kinds
  // unique as keys.
  return (
    <ul className={`${styles.overlay} ${styles.legend}`}>
      {[...new Set(edges.map(({ kind }) => kind))].map((kind) => (
        <li key={kind}>
          <span style={{ background: EDGE_COLOURS[kind] }} />
          {t(`common:codeMap.edgeKind.${kind}`)}
        </li>
      ))}
    </ul>
  );
}

export function ViewToggle({ path }: { path: string }) {
  const { t } = useTranslation();
  // Read through the hook, so that the toggle follows the store. The change handler needs the
  // store only at the moment of the click and therefore uses getState.
  const { viewMode } = useCodeMapViewStore((store) => store.getProjectState(path));
  // The name is part of two text keys: "Dataflow" gives viewDataflow for the label and
  // viewDataflowTitle for its tooltip. Its narrow type lets the compiler work out the resulting
  // keys.
  const option = (id: CodeMapViewMode, name: "Architecture" | "Dataflow") => ({
    id,
    label: <span title={t(`common:codeMap.view${name}Title`)}>{t(`common:codeMap.view${name}`)}</span>,
  });
  return (
    <div className={styles.toggle}>
      <Segmented
        label={t("common:codeMap.title")}
        value={viewMode}
        options={[option("architecture", "Architecture"), option("dataflow", "Dataflow")]}
        onChange={(mode) => useCodeMapViewStore.getState().setViewMode(path, mode)}
      />
    </div>
  );
}

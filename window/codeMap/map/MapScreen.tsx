/*
 * Connects the canvas with its overlays, the view store and the host. The canvas reports the zoom
 * and the place of the selected node, which go to the zoom controls and the info card; commands
 * travel the other way, through the controls ref. The selection is kept here and has to follow
 * each new projection. Moved nodes are sent to the host after a delay, so that a series of moves
 * needn't cause a request each.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import type { CodeMapPosition, CodeMapProjection } from "../../../contract";
import { raise } from "../../bridge";
import { debounceLatest } from "../../core";
import { useTranslation } from "../../i18n";
import { CodeMapCanvas, type CodeMapCardAnchor } from "../canvas/CodeMapCanvas";
import type { CodeMapCanvasControls } from "../canvas/useCamera";
import { goUp, useCodeMapViewStore } from "./codeMapViewStore";
import { InfoCard } from "./InfoCard";
import { Legend, ViewToggle, ZoomControls } from "./Overlays";
import { useDescription } from "./useDescription";

const SAVE_DELAY_MS = 750;

export function MapScreen({ path, projection }: { path: string; projection: CodeMapProjection }) {
  const { t } = useTranslation();
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // After a new selection this can still belong to the previous node, so the card is shown only if
  // both ids match.
  const [anchor, setAnchor] = useState<CodeMapCardAnchor | null>(null);
  const [zoom, setZoom] = useState(1);
  const controls = useRef<CodeMapCanvasControls>(null);
  // A hull can't be selected, even if its id matches.
  const selected = projection.nodes.find(({ role, node }) => role !== "hull" && node.id === selectedId)?.node;
  // A selection whose node is gone is dropped, so it doesn't come back with a later projection.
  // Since the id is then null, this doesn't loop.
  if (selectedId && !selected) setSelectedId(null);
  // It depends on the whole projection, so each new one can select its node again, even the same
  // node. One without a selected node leaves the user's choice alone.
  useEffect(() => {
    if (projection.selectedNodeId) setSelectedId(projection.selectedNodeId);
  }, [projection]);
  const description = useDescription(selected);

  // Entries that hide others get a translated count as their label. The result is memoized so that
  // a change of zoom or selection doesn't hand the canvas a new projection.
  const displayed = useMemo(
    () => ({
      ...projection,
      nodes: projection.nodes.map((entry) =>
        entry.hiddenCount
          ? {
              ...entry,
              node: { ...entry.node, label: t("common:codeMap.moreNodes", { count: entry.hiddenCount }) },
            }
          : entry,
      ),
    }),
    [projection, t],
  );

  // A node with a file path opens in the editor, and any other becomes the new level.
  const drill = (id: string) => {
    const filePath = projection.nodes.find(({ node }) => node.id === id)?.node.filePath;
    if (!filePath) return useCodeMapViewStore.getState().setFocusId(path, id);
    raise("vantre-show-monaco-editor", { filePath });
  };

  // Created once, so that all calls share one delay and the cancel below reaches the pending
  // request.
  const savePositions = useMemo(
    () =>
      debounceLatest((positions: CodeMapPosition[]) => {
        // An empty list isn't sent. If the host's API is missing, the optional chain also skips
        // the catch, and a failed request is ignored.
        if (positions.length > 0) window.hostAPI?.codeMapSavePositions(positions).catch(() => {});
      }, SAVE_DELAY_MS),
    [],
  );
  // Unsaved positions are discarded when the map is closed. The request to save them names no project, so it
  // could change the next project's map.
  useEffect(() => savePositions.cancel, [savePositions]);

  return (
    <CodeMapCanvas
      projection={displayed}
      selectedId={selectedId}
      onCardAnchorChange={setAnchor}
      onSelectNode={setSelectedId}
      onClearSelection={() => setSelectedId(null)}
      onDrillNode={drill}
      onNavigateUp={() => goUp(path, projection)}
      onPositionsSettled={savePositions}
      controlsRef={controls}
      onZoomChange={setZoom}
    >
      <Legend edges={projection.edges} />
      <ViewToggle path={path} />
      <ZoomControls zoom={zoom} controls={controls} />
      {selected && anchor?.nodeId === selected.id && (
        <InfoCard {...{ path, projection, anchor, description }} node={selected} />
      )}
    </CodeMapCanvas>
  );
}

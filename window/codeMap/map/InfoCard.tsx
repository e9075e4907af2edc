/*
 * Shows the details of the selected node in a card that leaves the node itself free. The place
 * depends on the card's height, which is known only after layout, so the card is drawn with the
 * last known height, measured, and moved before the browser paints. The line above the title is
 * built from the breadcrumb.
 */
import { useLayoutEffect, useRef, useState } from "react";
import type { CodeMapNode, CodeMapProjection } from "../../../contract";
import { pathBaseName, toSlashRelativePath } from "../../files";
import { useTranslation } from "../../i18n";
import type { CodeMapCardAnchor } from "../canvas/CodeMapCanvas";
import styles from "./overlays.module.css";
import type { Description } from "./useDescription";

const WIDTH = 280;
const GAP = 16;
const MARGIN = 12;
/**
 * Added only when the card goes below its node, to leave room for the label there.
 */
const LABEL_HEIGHT = 20;

interface Props {
  path: string;
  projection: CodeMapProjection;
  node: CodeMapNode;
  anchor: CodeMapCardAnchor;
  description?: Description;
}

export function InfoCard({ path, projection, node, anchor, description }: Props) {
  const { t } = useTranslation();
  const card = useRef<HTMLElement>(null);
  // Only a first guess for placing the card, replaced by the measured height.
  const [height, setHeight] = useState(150);
  // Runs after each render, because a new node or text can change the height. Setting an equal
  // height ends the cycle, and a height of 0 keeps the last one.
  useLayoutEffect(() => setHeight(card.current?.offsetHeight || height));
  // The node's own description comes first; an empty one counts as missing.
  const text = node.description || description?.text;
  const { filePath } = node;
  return (
    <aside
      ref={card}
      className={`${styles.overlay} ${styles.card}`}
      style={{ ...placeCard(anchor, height), width: WIDTH, maxHeight: anchor.canvasHeight - 2 * MARGIN }}
    >
      <small>{[pathBaseName(path), ...labelsDownTo(node, projection)].join(" › ")}</small>
      <h3>{node.label}</h3>
      {text && <p>{text}</p>}
      {!text && description?.status === "generating" && (
        <p className={styles.pulsing}>{t("common:codeMap.generatingDescription")}</p>
      )}
      {node.kind !== "file" && (
        <small>{t("common:codeMap.countFiles", { count: node.memberFileCount })}</small>
      )}
      {filePath && <code>{toSlashRelativePath(path, filePath)}</code>}
    </aside>
  );
}

/** The labels from the top level down to the node. The parent of each shown node is in the breadcrumb. */
function labelsDownTo({ parentId, label }: CodeMapNode, { breadcrumb }: CodeMapProjection): string[] {
  // With the breadcrumb A, B, C and the parent B, this keeps A and B. If the parent isn't found,
  // findIndex gives -1, the slice is empty and only the node's own label is left.
  const above = breadcrumb.slice(0, breadcrumb.findIndex(({ id }) => id === parentId) + 1);
  return [...above.map((entry) => entry.label), label];
}

export function placeCard({ x, y, radius, canvasWidth, canvasHeight }: CodeMapCardAnchor, height: number) {
  const right = x + radius + GAP;
  const left = x - radius - GAP - WIDTH;
  const fitsRight = right + WIDTH + MARGIN <= canvasWidth;
  // The room is the canvas minus the card. With a width of 500 it is 220, so the left edge stays
  // between 12 and 208. The outer maximum wins, so a card too large for the canvas starts at the
  // margin.
  const within = (value: number, room: number) => Math.max(MARGIN, Math.min(value, room - MARGIN));
  // If there is no space on either side, the card is placed above or below its node.
  if (!fitsRight && left < MARGIN)
    return {
      left: within(x - WIDTH / 2, canvasWidth - WIDTH),
      top: within(
        y < canvasHeight / 2 ? y + radius + LABEL_HEIGHT + GAP : y - radius - GAP - height,
        canvasHeight - height,
      ),
    };
  // At least one side has space here, and the right one is preferred.
  return {
    left: within(fitsRight ? right : left, canvasWidth - WIDTH),
    top: within(y - height / 2, canvasHeight - height),
  };
}

/*
 * Draws a header button above content that can be folded, and lets a surrounding block open or
 * fold it from afar through the counters in BlockExpansionContext. The block's own state holds
 * what the user or the last counter change chose, while forceExpanded overrides just the display.
 * Once shown, the content is hidden rather than unmounted, and RevealEnabledContext tells it
 * whether it's visible.
 */
import { type ComponentProps, type MouseEvent, type ReactNode, useContext, useRef, useState } from "react";
import { useTranslation } from "../../i18n";
import { ChevronDownIcon } from "../../kit";
import { RevealEnabledContext } from "../reveal/revealEnabled";
import { BlockExpansionContext } from "./blockExpansion";
import styles from "./CollapsibleBlock.module.css";

interface CollapsibleBlockProps {
  isStreaming?: boolean;
  statusText: ReactNode;
  defaultExpanded?: boolean;
  /** shows the content even if the user has folded the block */
  forceExpanded?: boolean;
  onToggle?(isExpanded: boolean): void;
  toolCount?: number;
  onContextMenu?(event: MouseEvent): void;
  headerExtra?: ReactNode;
  containerProps?: ComponentProps<"div">;
  children: ReactNode;
}

/** Content that can be folded. Once shown it stays mounted, so that it keeps its state. */
export function CollapsibleBlock({
  isStreaming = false,
  statusText,
  defaultExpanded = true,
  forceExpanded = false,
  onToggle,
  toolCount = 0,
  onContextMenu,
  headerExtra,
  containerProps,
  children,
}: CollapsibleBlockProps) {
  const { t } = useTranslation();
  const scope = useContext(BlockExpansionContext);
  // Read at mount alone: a later change of either default doesn't move the block. The context's
  // value wins over the prop.
  const [isExpanded, setExpanded] = useState(scope.defaultExpanded ?? defaultExpanded);
  const [seen, setSeen] = useState(scope);
  // Compares during render, so React renders again with the new state before the children appear.
  // setSeen has to run here, or the condition would stay true and loop. If expandAllNonce goes
  // from 0 to 1 the block opens, if just collapseAllNonce changes it folds, and if both change at
  // once it opens.
  if (seen.expandAllNonce !== scope.expandAllNonce || seen.collapseAllNonce !== scope.collapseAllNonce) {
    setSeen(scope);
    setExpanded(seen.expandAllNonce !== scope.expandAllNonce);
  }
  const isShown = isExpanded || forceExpanded;
  const wasShown = useRef(isShown);
  // Latches to true and never goes back, which is what keeps the content mounted after folding.
  wasShown.current ||= isShown;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the headers inside do the same as its menu
    <div {...containerProps} onContextMenu={onContextMenu}>
      <button
        type="button"
        className={styles.header}
        aria-expanded={isShown}
        onClick={() => {
          // Flips the user's own choice, not isShown, so under forceExpanded a click shows its
          // effect when the force ends.
          setExpanded(!isExpanded);
          onToggle?.(!isExpanded);
        }}
      >
        <span className={styles.status} data-streaming={isStreaming || undefined}>
          {statusText}
        </span>
        {toolCount > 0 && (
          <span className={styles.tools}>
            {toolCount} {t(toolCount === 1 ? "chat:thinking.toolSingular" : "chat:thinking.toolPlural")}
          </span>
        )}
        <ChevronDownIcon size={14} className={styles.chevron} />
        {headerExtra}
      </button>
      {wasShown.current && (
        <RevealEnabledContext value={isShown}>
          <div hidden={!isShown} className={styles.content}>
            {children}
          </div>
        </RevealEnabledContext>
      )}
    </div>
  );
}

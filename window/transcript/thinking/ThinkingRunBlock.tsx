/*
 * Wraps one stretch of work in a CollapsibleBlock, whose header says that the agent is thinking or
 * how long it took. It provides its own expansion counters to that block and to the blocks nested
 * in it. The context menu and the end of the live phase both raise these counters, and the blocks
 * react to the change, not to the value.
 */
import { type ReactNode, useContext, useEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "../../i18n";
import { Menu } from "../../kit";
import { ModelColorLine } from "../status/ModelColorLine";
import type { ModelSize } from "../status/modelColors";
import { BlockExpansionContext } from "./blockExpansion";
import { CollapsibleBlock } from "./CollapsibleBlock";
import styles from "./ThinkingRunBlock.module.css";

interface ThinkingRunBlockProps {
  sessionId: string;
  messageId: string;
  modelType: ModelSize;
  /** seconds of reasoning */
  totalTime: number;
  /**
   * In milliseconds, unlike totalTime, so it's divided by 1000 before it's displayed.
   */
  workedMs: number;
  toolCount: number;
  isLive: boolean;
  defaultExpanded: boolean;
  /** folds the block when the turn ends */
  collapseOnSeal: boolean;
  hasPendingPermission: boolean;
  isEmpty: boolean;
  children: ReactNode;
}

/** A part of the agent's work that can be folded into one line. */
export function ThinkingRunBlock(props: ThinkingRunBlockProps) {
  const { totalTime, workedMs, toolCount, isLive, collapseOnSeal } = props;
  const { t } = useTranslation();
  const outer = useContext(BlockExpansionContext);
  const [nonces, setNonces] = useState({ expandAllNonce: 0, collapseAllNonce: 0 });
  const [menuAt, setMenuAt] = useState<DOMRect>();
  // The own counters replace the outer ones, so what passes through from outside is
  // defaultExpanded. The memo keeps the object the same between renders, which spares the
  // context's readers a needless render.
  const scope = useMemo(() => ({ ...outer, ...nonces }), [outer, nonces]);
  // Counts up instead of setting a flag, so choosing the same menu entry twice works twice.
  const bump = (name: keyof typeof nonces) => setNonces((now) => ({ ...now, [name]: now[name] + 1 }));

  const wasLive = useRef(isLive);
  useEffect(() => {
    // Acts on the step from live to finished. A block that is mounted already finished has wasLive
    // false and keeps its initial state, and so does one whose collapseOnSeal changes later.
    if (wasLive.current && !isLive && collapseOnSeal)
      setNonces((now) => ({ ...now, collapseAllNonce: now.collapseAllNonce + 1 }));
    wasLive.current = isLive;
  }, [isLive, collapseOnSeal]);

  // Has to come after the hooks, since React needs the same hooks on each render. A live block
  // stays even while empty, so that its header can show progress.
  if (!isLive && props.isEmpty && totalTime <= 0) return null;
  // Never displays zero: 400 ms is 0.4 s, rounds to 0 and is raised to 1, while 2600 ms becomes 3.
  const seconds = (time: number) => ({ time: Math.max(1, Math.round(time)) });
  const finishedText =
    toolCount > 0
      ? t("chat:thinking.workedForSeconds", seconds(workedMs / 1000))
      : t("chat:thinking.thoughtForSeconds", seconds(totalTime));

  return (
    <BlockExpansionContext value={scope}>
      <CollapsibleBlock
        isStreaming={isLive}
        statusText={isLive ? t("chat:message.thinking") : finishedText}
        defaultExpanded={props.defaultExpanded}
        forceExpanded={props.hasPendingPermission}
        toolCount={isLive ? undefined : toolCount}
        headerExtra={<span className={styles.hint}>{t("chat:thinking.rightClickHint")}</span>}
        containerProps={{ className: styles.run, ...rowMarks(props) }}
        onContextMenu={(event) => {
          // With selected text, the browser's own menu opens, since it can copy the text.
          if (!getSelection()?.isCollapsed) return;
          event.preventDefault();
          // Keeps the event from handlers further out, so a block nested in another opens one
          // menu, its own.
          event.stopPropagation();
          // A rectangle without size at the pointer makes the menu open where the user clicked.
          setMenuAt(new DOMRect(event.clientX, event.clientY, 0, 0));
        }}
      >
        <ModelColorLine modelType={props.modelType} isStreaming={isLive}>
          <div className={styles.items}>{props.children}</div>
        </ModelColorLine>
      </CollapsibleBlock>
      {menuAt && (
        <Menu
          ariaLabel={t("chat:thinking.thought")}
          anchorRect={menuAt}
          align="start"
          onClose={() => setMenuAt(undefined)}
          items={[
            {
              id: "expand",
              label: t("chat:thinking.expandAllBlocks"),
              onSelect: () => bump("expandAllNonce"),
            },
            {
              id: "collapse",
              label: t("chat:thinking.collapseAllBlocks"),
              onSelect: () => bump("collapseAllNonce"),
            },
          ]}
        />
      )}
    </BlockExpansionContext>
  );
}

const rowMarks = ({ sessionId, messageId }: Pick<ThinkingRunBlockProps, "sessionId" | "messageId">) => ({
  "data-component": "ThinkingRunBlock",
  "data-session-id": sessionId,
  "data-message-id": messageId,
});

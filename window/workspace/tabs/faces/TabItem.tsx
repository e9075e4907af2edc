import { type ComponentProps, type CSSProperties, type MouseEvent, memo } from "react";
import { getDisplayTabTitle, type Tab } from "../../../chat";
import { useTranslation } from "../../../i18n";
import { CloseIcon, designTokens, Tooltip } from "../../../kit";
import type { tabIconStatus } from "../tabIconStatus";
import { Favicon, TabIcon } from "./TabIcon";
import styles from "./TabItem.module.css";

interface TabItemProps {
  tab: Tab;
  /** the pane shows it */
  isShown: boolean;
  /** the pane that shows it has the focus */
  isActive: boolean;
  status: ReturnType<typeof tabIconStatus>;
  hasUnsavedChanges: boolean;
  /** the page beside the chat; null when it has no icon of its own */
  dockedFavicon?: string | null;
  groupColor?: string;
  /** some tab is being dragged */
  isDragging: boolean;
  getTabDragProps: (tabId: string) => ComponentProps<"div">;
  onSelect: (tabId: string) => void;
  onClose: (tabId: string) => void;
  onContextMenu: (event: MouseEvent, tabId: string) => void;
}

/** A tab's own id may hold blanks, which a list of ids can't. */
export const tabElementId = (tabId: string): string => `tab-${encodeURIComponent(tabId)}`;

/** The face of one tab. */
export const TabItem = memo(function TabItem(props: TabItemProps) {
  const { tab, isShown, isActive, hasUnsavedChanges, dockedFavicon, groupColor } = props;
  const { t } = useTranslation();
  const title = getDisplayTabTitle(tab.title, tab.type);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it is dragged; its buttons do the rest
    <div
      className={`chat-header-tab ${styles.tab}`}
      data-tab-id={tab.id}
      data-active={isActive}
      data-subagent={(tab.isSubagent && !groupColor) || undefined}
      style={{ "--group": groupColor } as CSSProperties}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        props.onContextMenu(event, tab.id);
      }}
      {...props.getTabDragProps(tab.id)}
    >
      <button
        type="button"
        role="tab"
        id={tabElementId(tab.id)}
        aria-selected={isShown}
        tabIndex={isShown ? 0 : -1}
        className={styles.select}
        onClick={() => props.onSelect(tab.id)}
      >
        <span className={styles.face}>
          <TabIcon tab={tab} status={props.status} />
          <Tooltip
            // Two files of one name are told apart by their folders.
            content={(tab.type === "file" && tab.filePath) || title}
            direction="bottom"
            delay={designTokens.transitions.ttpDelay.lg}
            disabled={props.isDragging}
            wrapperStyles={{ flex: 1, minWidth: 0 }}
          >
            <span className={styles.title}>{title}</span>
          </Tooltip>
          {dockedFavicon !== undefined && <Favicon address={dockedFavicon ?? undefined} size={13} />}
        </span>
      </button>
      <button
        type="button"
        tabIndex={-1}
        aria-label={t("common:buttons.close")}
        className={styles.close}
        data-tab-actions
        data-unsaved={hasUnsavedChanges || undefined}
        onClick={(event) => {
          event.stopPropagation();
          props.onClose(tab.id);
        }}
      >
        <CloseIcon size={12} />
      </button>
    </div>
  );
});

import { type ComponentProps, type CSSProperties, type MouseEvent, memo } from "react";
import { getDisplayTabTitle, type Tab } from "../../../chat";
import { useTranslation } from "../../../i18n";
import { CloseIcon, designTokens, Tooltip } from "../../../kit";
import type { tabIconStatus } from "../tabIconStatus";
import { Favicon, TabIcon } from "./TabIcon";
import styles from "./TabItem.module.css";

interface TabItemProps {
  tab: Tab;
  /** it's the current tab of its pane */
  isShown: boolean;
  /** it's the current tab of the active pane */
  isActive: boolean;
  status: ReturnType<typeof tabIconStatus>;
  hasUnsavedChanges: boolean;
  /** the icon of the web page that is docked beside the chat; null if that page has no icon */
  dockedFavicon?: string | null;
  groupColor?: string;
  /** any tab is being dragged */
  isDragging: boolean;
  getTabDragProps: (tabId: string) => ComponentProps<"div">;
  onSelect: (tabId: string) => void;
  onClose: (tabId: string) => void;
  onContextMenu: (event: MouseEvent, tabId: string) => void;
}

/** The element id of a tab. Tab ids may contain blanks, which `aria-owns` would read as separators. */
export const tabElementId = (tabId: string): string => `tab-${encodeURIComponent(tabId)}`;

export const TabItem = memo(function TabItem(props: TabItemProps) {
  const { tab, isShown, isActive, hasUnsavedChanges, dockedFavicon, groupColor } = props;
  const { t } = useTranslation();
  const title = getDisplayTabTitle(tab.title, tab.type);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it can be dragged; its buttons do everything else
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
      // On Windows, the middle button would otherwise start to scroll the strip.
      onMouseDown={(event) => event.button === 1 && event.preventDefault()}
      // On Linux, it would paste the last selection into the text that has the focus.
      onMouseUp={(event) => event.button === 1 && event.preventDefault()}
      onAuxClick={(event) => event.button === 1 && props.onClose(tab.id)}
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
            // The path distinguishes files with the same name.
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
        data-serial-clicks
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

/*
 * Draws the buttons that split a pane and, while several panes exist, the one that closes it. A
 * split asks the layout store for a new pane and then requests a chat for the id it gets back.
 * Closing goes through the tab actions, not the layout store, since the pane's tabs have to move
 * elsewhere.
 */
import { chatStore, type Tab, useTabActions } from "../../chat";
import { countPaneLeaves, type SplitDirection, usePaneLayoutStore } from "../../core";
import { useTranslation } from "../../i18n";
import { CloseIcon, SplitDownIcon, SplitViewIcon } from "../../kit";
import styles from "./TabHeader.module.css";
import { useNewChats } from "./useNewChats";

interface SplitButtonsProps {
  paneId: string;
  /** the tab that the pane shows */
  activeTab: Tab | undefined;
}

export function SplitButtons({ paneId, activeTab }: SplitButtonsProps) {
  const { t } = useTranslation();
  const { setActiveTabIdForPane, closePaneAndRehomeTabs } = useTabActions();
  // The selector returns a boolean, so this subscription redraws the buttons only when the count
  // passes between one and more.
  const hasOtherPanes = usePaneLayoutStore(({ rootPane }) => countPaneLeaves(rootPane) > 1);
  const newChat = useNewChats(paneId);

  const split = (direction: SplitDirection) => {
    // Stores the tab on screen as this pane's own before the layout changes; a pane without a tab
    // skips this.
    if (activeTab) setActiveTabIdForPane(paneId, activeTab.id);
    const newPaneId = usePaneLayoutStore.getState().splitPane(paneId, direction);
    // Without an id there is no new pane to open a chat in.
    if (!newPaneId) return;
    // The new chat takes over the model preset of the chat on screen. Without one, the spread
    // below adds no key at all.
    const preset = activeTab && chatStore.getState().getChatStateBySession(activeTab.id)?.mainModelPreset;
    void newChat({ ungrouped: true, paneId: newPaneId, ...(preset && { mainModelPreset: preset }) });
  };

  return (
    <div className={styles.paneButtons}>
      <button
        type="button"
        data-single-click
        data-testid="split-pane-vertical"
        title={t("chat:panes.splitRight")}
        aria-label={t("chat:panes.splitPaneVertically")}
        onClick={() => split("vertical")}
      >
        <SplitViewIcon />
      </button>
      <button
        type="button"
        data-single-click
        data-testid="split-pane-horizontal"
        title={t("chat:panes.splitDown")}
        aria-label={t("chat:panes.splitPaneHorizontally")}
        onClick={() => split("horizontal")}
      >
        <SplitDownIcon />
      </button>
      {hasOtherPanes && (
        <button
          type="button"
          data-testid="close-pane"
          title={t("chat:panes.closePane")}
          aria-label={t("chat:panes.closeThisPane")}
          onClick={() => closePaneAndRehomeTabs(paneId)}
        >
          <CloseIcon size={14} />
        </button>
      )}
    </div>
  );
}

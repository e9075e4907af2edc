/*
 * Lays a chat and its page side by side, with a divider that sets the chat's width in percent. The
 * width starts from storage, follows the pointer through the drag hook while the divider is held,
 * and goes back to state and storage on release or on an arrow key. The toolbar's two buttons end
 * the pairing: one keeps the page as a tab, the other closes it.
 */
import { type KeyboardEvent, useRef, useState } from "react";
import { type Tab, useTabActions } from "../../chat";
import { useTranslation } from "../../i18n";
import { Button, CloseIcon, IconButton, Tooltip, useDividerDrag } from "../../kit";
import { ChatSessionContainer } from "../../transcript";
import { webviewRegistry } from "../../webViews";
import { Favicon } from "../../workspace";
import { BrowserTab } from "../tab/BrowserTab";
import styles from "./ChatBrowserSplitPane.module.css";
import { CHAT_SHARE, clampShare, readChatShare, saveChatShare } from "./splitLayout";

interface ChatBrowserSplitPaneProps {
  chatId: string;
  paneId: string;
  /** the browser tab */
  tab: Tab;
  isShown: boolean;
}

const KEY_STEP = 2;

/** A chat with its web page on the right. */
export function ChatBrowserSplitPane({ chatId, paneId, tab, isShown }: ChatBrowserSplitPaneProps) {
  const { t } = useTranslation();
  const actions = useTabActions();
  // Filled by the inner BrowserTab when its page reports a title. Until then it's empty, which
  // also hides the favicon.
  const [title, setTitle] = useState("");
  // Read once per mount. BrowserLayers keys this component by chat id, so another chat gets a
  // fresh mount and its own width.
  const [share, setShare] = useState(() => readChatShare(chatId));
  const split = useRef<HTMLDivElement>(null);

  // Doesn't clamp, so callers pass a value that's already within CHAT_SHARE.
  const resize = (chat: number) => {
    setShare(chat);
    saveChatShare(chatId, chat);
  };
  const drag = useDividerDrag({
    axis: "x",
    // Turns pixels into percent of the whole split: from 67, a drag of -200 px in a 1000 px split
    // gives 47. The 1 avoids a division by zero while there's no width.
    sizeAt: (distance) => clampShare(share + (distance / (split.current?.offsetWidth || 1)) * 100),
    onRelease: resize,
    onClick: () => {},
  });
  const resizeByKey = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[event.key];
    // Other keys give no step and do nothing. At 79, ArrowRight gives 81, which is clamped to 80.
    if (step) resize(clampShare(share + step));
  };
  const undock = () => {
    actions.undockBrowserTab(chatId);
    actions.setActiveTabId(tab.id);
  };
  const close = async () => {
    // Asked before anything changes, so a page that refuses to go stays docked and open. Without a
    // registered web view the result is undefined, and closing goes on.
    const isLeft = await webviewRegistry.get(tab.id)?.leave(() => {});
    if (isLeft === false) return;
    actions.undockBrowserTab(chatId);
    void actions.handleCloseTab(tab.id);
  };

  return (
    <div ref={split} className={styles.split}>
      <div className={styles.chat} style={{ width: `${drag.size ?? share}%` }}>
        {isShown && <ChatSessionContainer chatId={chatId} paneId={paneId} />}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: an <hr> can't be dragged */}
      <div
        role="separator"
        tabIndex={0}
        aria-label={t("common:webView.resize")}
        aria-orientation="vertical"
        aria-valuenow={Math.round(drag.size ?? share)}
        aria-valuemin={CHAT_SHARE.min}
        aria-valuemax={CHAT_SHARE.max}
        className={styles.separator}
        data-dragging={drag.size !== undefined || undefined}
        onKeyDown={resizeByKey}
        {...drag.handlers}
      />
      <div className={styles.browser}>
        <div className={styles.toolbar}>
          {title && <Favicon address={tab.favicon} size={14} />}
          <span className={styles.title}>{title}</span>
          <Tooltip content={t("common:browserPanel.undock")} direction="bottom">
            <Button variant="quiet" className={styles.undock} onClick={undock}>
              {t("common:browser.undock")}
            </Button>
          </Tooltip>
          <IconButton
            icon={CloseIcon}
            iconSize={14}
            label={t("common:browserPanel.close")}
            onClick={() => void close()}
          />
        </div>
        <BrowserTab tab={tab} isShown={isShown} dockedToChatId={chatId} onTitleChange={setTitle} />
      </div>
    </div>
  );
}

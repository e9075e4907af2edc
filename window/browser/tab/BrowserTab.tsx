import { type KeyboardEvent, useCallback, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { BLANK_PAGE } from "../../../contract";
import { peekTabCorrelationId, type Tab } from "../../chat";
import { useTranslation } from "../../i18n";
import { isPressed } from "../../keyboard";
import { Spinner } from "../../kit";
import { DeviceFrame } from "../device/DeviceFrame";
import { useBrowserViewport } from "../device/useBrowserViewport";
import { TabLanding } from "../landing/TabLanding";
import { WebViewSurface } from "../webView/WebViewSurface";
import styles from "./BrowserTab.module.css";
import { BrowserToolbar, type DockTarget } from "./BrowserToolbar";
import { isBlankPage } from "./pageLoad";
import { useWebviewEvents } from "./useWebviewEvents";
import { WebPageCard } from "./WebPageCard";

interface BrowserTabProps {
  tab: Tab;
  isShown: boolean;
  /** the chat beside which the page is shown */
  dockedToChatId?: string;
  /** the chat beside which the page could be placed */
  dockTarget?: DockTarget;
  onTitleChange?: (title: string) => void;
}

export function BrowserTab({ tab, isShown, dockedToChatId, dockTarget, onTitleChange }: BrowserTabProps) {
  const { t } = useTranslation();
  const tabRef = useRef<HTMLDivElement>(null);
  const hasKeyboard = useCallback(() => tabRef.current?.contains(document.activeElement) === true, []);
  const { view, load } = useWebviewEvents(tab, hasKeyboard, onTitleChange);
  const { state, error, currentUrl } = useStore(load.store);
  const viewport = useBrowserViewport(tab.id);
  const addressRef = useRef<HTMLInputElement>(null);
  const fieldRef = useRef<HTMLTextAreaElement>(null);
  const showsLanding = state !== "loading" && (state !== "loaded" || isBlankPage(currentUrl));

  // What gets the focus once the tab is ready: "address" is set in an empty tab, "page" after an address was entered,
  // and "popup" for a page that another page has opened.
  const isEmpty = tab.url === BLANK_PAGE && !dockedToChatId;
  const [wantsFocus, setWantsFocus] = useState(
    isEmpty ? (peekTabCorrelationId(tab.id) ? "popup" : "address") : "",
  );
  useEffect(() => {
    if (!wantsFocus || !view || !isShown || (wantsFocus !== "address" && showsLanding)) return;
    // After the user has entered an address, the page gets the focus only if the user hasn't moved on: the
    // focus is still in the address field, or nowhere, as after a sign-in dialog.
    const waitsAt: (Element | null)[] = [addressRef.current, document.body];
    const hasMovedOn = wantsFocus === "page" && !waitsAt.includes(document.activeElement);
    if (!hasMovedOn)
      (wantsFocus === "address" ? addressRef : fieldRef).current?.focus({ preventScroll: true });
    setWantsFocus("");
  }, [wantsFocus, view, isShown, showsLanding]);

  const takeOwnKeys = (event: KeyboardEvent) => {
    const { nativeEvent } = event;
    if (event.key === "F6" || isPressed(nativeEvent, "Mod+L")) {
      addressRef.current?.focus();
      addressRef.current?.select();
    } else if (event.key === "F5" || isPressed(nativeEvent, "Mod+R")) load.reload();
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  if (view === "unavailable") return <WebPageCard title={tab.title} url={tab.url ?? ""} />;
  return (
    <div ref={tabRef} className={styles.tab} onKeyDownCapture={takeOwnKeys}>
      <BrowserToolbar
        tab={tab}
        load={load}
        dockTarget={dockTarget}
        addressRef={addressRef}
        onNavigate={() => setWantsFocus("page")}
      />
      <DeviceFrame {...viewport}>
        {view && (
          <WebViewSurface
            view={view}
            zoom={viewport.zoom}
            isShown={isShown}
            isCovered={showsLanding}
            fieldRef={fieldRef}
            hasKeyboard={hasKeyboard}
          />
        )}
        {state === "loading" && (
          <div className={styles.loading}>
            <Spinner size={24} label={t("common:webView.loading")} />
          </div>
        )}
        {showsLanding && isShown && (
          <TabLanding tab={tab} error={error} chatId={dockedToChatId} onRetry={load.retry} />
        )}
      </DeviceFrame>
    </div>
  );
}

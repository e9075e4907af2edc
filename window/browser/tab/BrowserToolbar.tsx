/*
 * Draws a tab's navigation buttons and address field on top of the page's shared load state.
 * Buttons and typing call methods of that PageLoad, and its store brings the results back, so the
 * toolbar keeps no state of its own. An entered address is classified first, then loaded or turned
 * into a web search, and the parent is told so that it can move the focus.
 */
import type { FormEvent, RefObject } from "react";
import { useStore } from "zustand";
import { classifyAddressInput } from "../../../contract";
import { type Tab, useTabActions } from "../../chat";
import { pathOfFileUrl } from "../../core";
import { planTabHeaderAction } from "../../engine";
import { openOutside } from "../../files";
import { useTranslation } from "../../i18n";
import {
  ArrowLeftIcon,
  ArrowRightIcon,
  DockIcon,
  ExternalLinkIcon,
  IconButton,
  RefreshIcon,
} from "../../kit";
import { dockBesideChat } from "../../workspace";
import styles from "./BrowserTab.module.css";
import type { PageLoad } from "./pageLoad";

const SEARCH_PAGE = "https://duckduckgo.com/?q=";

export interface DockTarget {
  chatTabId: string;
  chatTitle: string;
}

interface BrowserToolbarProps {
  tab: Tab;
  load: PageLoad;
  dockTarget?: DockTarget;
  addressRef: RefObject<HTMLInputElement | null>;
  onNavigate: () => void;
}

export function BrowserToolbar({ tab, load, dockTarget, addressRef, onNavigate }: BrowserToolbarProps) {
  const { t } = useTranslation();
  const actions = useTabActions();
  // The address has two writers, the page's events and the user. Typing marks it as the user's,
  // and leaving the field gives it back to the page.
  const { address, canGoBack, canGoForward, loading } = useStore(load.store);
  const file = pathOfFileUrl(tab.url ?? "");
  const placeholder = t("common:browser.urlBarPlaceholder");

  const submit = (event: FormEvent) => {
    event.preventDefault();
    const input = classifyAddressInput(address);
    // The typed text and the focus stay as they are.
    if (input.kind === "blocked") return;
    // Encoding keeps characters such as "&" inside the query: "a & b" becomes "a%20%26%20b". If
    // the web view isn't ready yet, navigateTo keeps the address and loads it later.
    load.navigateTo(input.kind === "url" ? input.url : SEARCH_PAGE + encodeURIComponent(input.query));
    onNavigate();
  };

  return (
    <div className={styles.toolbar}>
      <IconButton
        icon={ArrowLeftIcon}
        label={t("common:browser.goBack")}
        disabled={!canGoBack}
        onClick={load.goBack}
      />
      <IconButton
        icon={ArrowRightIcon}
        label={t("common:browser.goForward")}
        disabled={!canGoForward}
        onClick={load.goForward}
      />
      <IconButton
        icon={RefreshIcon}
        className={loading !== "none" ? styles.busy : ""}
        iconSize={14}
        label={t("common:browser.reloadPage")}
        onClick={load.reload}
      />
      <form onSubmit={submit}>
        <input
          ref={addressRef}
          aria-label={placeholder}
          placeholder={placeholder}
          spellCheck={false}
          autoComplete="off"
          value={address}
          onChange={({ target }) => load.setAddress(target.value)}
          onFocus={({ target }) => target.select()}
          onBlur={load.endTyping}
          onKeyDown={(event) => {
            // Other keys keep their default action, so Enter still submits the form.
            if (event.key !== "Escape") return;
            event.preventDefault();
            load.showPageAddress();
          }}
        />
      </form>
      {file && (
        <IconButton
          icon={ExternalLinkIcon}
          label={t("common:browser.openToPrint")}
          onClick={() => void openOutside(file)}
        />
      )}
      {dockTarget && (
        <IconButton
          icon={DockIcon}
          label={t("common:browserTab.dockBeside", { chatTitle: dockTarget.chatTitle })}
          onClick={() => dockBesideChat(actions, dockTarget.chatTabId, tab.id)}
        />
      )}
      {planTabHeaderAction({ tab })}
    </div>
  );
}

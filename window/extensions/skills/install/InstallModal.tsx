/*
 * Shows one dialog with two views, the marketplace and the form for installing from a URL or
 * folder. The `view` state decides which one is rendered, and a link in each footer switches to
 * the other. The search field's ref is created here and handed to the marketplace tab, so that the
 * dialog's key handler can focus a field that it doesn't render itself.
 */
import { useEffect, useRef, useState } from "react";
import { nameOfKey, useTranslation } from "../../../i18n";
import { isMac, isPressed } from "../../../keyboard";
import { Muted } from "../../../kit";
import { Dialog } from "../../parts/Dialog";
import { LinkButton } from "../../parts/parts";
import parts from "../../parts/parts.module.css";
import { MarketplaceTab } from "../marketplace/MarketplaceTab";
import { resetMarketplaceSearch } from "../marketplace/marketplaceStore";
import { InstallSourceTabs } from "./InstallSourceTabs";

export interface InstallModalProps {
  /**
   * Read once, when the modal mounts; a later change of this prop doesn't switch the view.
   */
  initialView: "marketplace" | "source";
  onClose(): void;
}

export function InstallModal({ initialView, onClose }: InstallModalProps) {
  const { t } = useTranslation();
  const [view, setView] = useState(initialView);
  const search = useRef<HTMLInputElement>(null);
  // The effect returns the reset function as its cleanup, so it runs when the modal unmounts and
  // not when the view changes.
  useEffect(() => resetMarketplaceSearch, []);

  // Both branches return a `Dialog` at the same place in the tree. The differing `key` makes React
  // mount a new one instead of carrying over the state of the other view's dialog.
  if (view === "source")
    return (
      <Dialog
        key={view}
        title={t("settings:skills.install.titleSource")}
        size="wide"
        onClose={onClose}
        footer={
          <div className={parts.grow}>
            <LinkButton onClick={() => setView("marketplace")}>
              ← {t("settings:skills.install.backToMarketplace")}
            </LinkButton>
          </div>
        }
      >
        <InstallSourceTabs />
      </Dialog>
    );
  return (
    <Dialog
      key={view}
      title={t("settings:skills.install.titleMarketplace")}
      size="browser"
      onClose={onClose}
      onKey={(event) => {
        if (!isPressed(event.nativeEvent, "Mod+K")) return;
        // Keeps the browser's own shortcut and outer key handlers from acting on the same key
        // press.
        event.preventDefault();
        event.stopPropagation();
        search.current?.focus();
        search.current?.select();
      }}
      footer={
        <>
          <LinkButton onClick={() => setView("source")}>
            {t("settings:skills.install.installFromSourceLink")}
          </LinkButton>
          <Muted className={parts.end}>
            <kbd>↵</kbd> {t("settings:skills.install.kbdInstall")} ·{" "}
            <kbd>{isMac() ? "⌘K" : `${nameOfKey("Ctrl")}+K`}</kbd>{" "}
            {t("settings:skills.install.kbdFocusSearch")}
          </Muted>
        </>
      }
    >
      <MarketplaceTab searchRef={search} />
    </Dialog>
  );
}

/*
 * Shows the settings as a dialog in the document body and unmounts it when they close, so its
 * listeners last only while it is open. The inner component connects the focus hooks, two
 * shortcuts and the Escape key with a lazily loaded panel. The active tab lives in a shared store
 * and survives the closing. The panel's save action writes the provider keys before it closes; the
 * close button and Escape skip that write.
 */
import { useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { resolvePlatform, useGlobalStore } from "../../core";
import { useTranslation } from "../../i18n";
import { useShortcut } from "../../keyboard";
import { HiddenHeading, lazyView, useBorrowedFocus, useModalFocusTrap } from "../../kit";
import { SettingsCloseButton } from "./SettingsCloseButton";
import styles from "./SettingsModal.module.css";
import { useSettingsModalStore } from "./settingsModalStore";
import type { SettingsPages } from "./settingsPages";

const SettingsPanel = lazyView(async () => (await import("./SettingsPanel")).SettingsPanel);

interface SettingsModalProps {
  pages: SettingsPages;
  isOpen: boolean;
  onClose: () => void;
}

export const SettingsModal = ({ isOpen, ...props }: SettingsModalProps) =>
  isOpen ? createPortal(<OpenSettings {...props} />, document.body) : null;

/**
 * Builds the whole map anew from the current providers, so ids without a provider drop out. An
 * entry in `providerApiKeys` wins over the provider's own key, even when it is empty, because `??`
 * falls back only on null and undefined: "" over "abc" yields no entry. Trimming only decides
 * whether a key is blank; the key itself is passed on as it is.
 */
function saveKeys() {
  const { providers, providerApiKeys, setProviderApiKeys } = useGlobalStore.getState();
  const keys = providers.map(({ id, apiKey }) => [id, providerApiKeys[id] ?? apiKey] as const);
  setProviderApiKeys(Object.fromEntries(keys.filter(([, key]) => key?.trim())));
}

function OpenSettings({ pages, onClose }: Omit<SettingsModalProps, "isOpen">) {
  const { t } = useTranslation();
  const box = useRef<HTMLDivElement>(null);
  const { activeTab, setActiveTab } = useSettingsModalStore();
  const platform = resolvePlatform();
  // One element for two places: directly in the dialog on macOS, otherwise inside the panel's row.
  const closeButton = (
    <SettingsCloseButton platform={platform} onClick={onClose} title={t("settings:actions.closeSettings")} />
  );
  const holdFocus = useModalFocusTrap(box, onClose);

  useBorrowedFocus(box);
  useShortcut("closeTab", onClose, box);
  useShortcut(
    "searchFiles",
    () => box.current?.querySelector<HTMLInputElement>("[role=combobox]")?.focus(),
    box,
  );

  // Listens on the window, so that a dialog above the settings can handle the key first.
  useLayoutEffect(() => {
    // A handler further inside can stop the event, as the key field does while it holds typed
    // text.
    const close = (event: KeyboardEvent) => {
      if (event.key === "Escape") onClose();
    };
    window.addEventListener("keydown", close);
    return () => window.removeEventListener("keydown", close);
  }, [onClose]);

  return (
    <div className={styles.overlay}>
      <div
        ref={box}
        role="dialog"
        aria-modal="true"
        aria-label={t("settings:title")}
        tabIndex={-1}
        className={styles.box}
        onKeyDown={(event) => {
          // The trap gets Tab alone, so Escape is left to the window listener.
          if (event.key === "Tab") holdFocus(event);
        }}
      >
        <HiddenHeading as="h2">{t("settings:title")}</HiddenHeading>
        {platform === "darwin" && closeButton}
        <SettingsPanel
          pages={pages}
          activeTab={activeTab}
          setActiveTab={setActiveTab}
          rightAccessory={platform === "darwin" ? undefined : closeButton}
          onClose={onClose}
          onSave={() => {
            saveKeys();
            onClose();
          }}
        />
      </div>
    </div>
  );
}

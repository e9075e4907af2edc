import { useEffect, useLayoutEffect, useRef, useState } from "react";
import type { AuthAccount } from "../../../contract";
import { useGeneratingSessionIds } from "../../chat";
import { useAuthStore } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, ChevronDownIcon, ConfirmModal } from "../../kit";
import { AccountOption, PlanBadge } from "./AccountOption";
import styles from "./AccountSwitcher.module.css";
import { type MenuPlacement, placeAccountMenu } from "./menuPlacement";

const BLOCKED_NOTICE_MS = 4000;

/** The account in use, with a menu of the others that are signed in on this computer. */
export function AccountSwitcher() {
  const { t } = useTranslation();
  const { accounts, email, isSwitchingAccount, switchAccount, removeAccount, beginAddAccount } =
    useAuthStore();
  const isGenerating = useGeneratingSessionIds().length > 0;
  const isBlocked = isSwitchingAccount || isGenerating;
  const [isOpen, setOpen] = useState(false);
  const [isRefused, setRefused] = useState(false);
  const [removing, setRemoving] = useState<AuthAccount>();
  const [placement, setPlacement] = useState<MenuPlacement>({ dropsUp: false, maxHeight: 320 });
  const container = useRef<HTMLDivElement>(null);
  const active = accounts.find(({ isActive }) => isActive);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer list needs more room
  useLayoutEffect(() => {
    if (isOpen && container.current)
      setPlacement(placeAccountMenu(container.current.getBoundingClientRect(), window.innerHeight));
  }, [isOpen, accounts.length]);

  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = (event: MouseEvent) => {
      if (!container.current?.contains(event.target as Node)) setOpen(false);
    };
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key === "Escape") setOpen(false);
    };
    document.addEventListener("mousedown", closeOutside);
    document.addEventListener("keydown", closeOnEscape);
    return () => {
      document.removeEventListener("mousedown", closeOutside);
      document.removeEventListener("keydown", closeOnEscape);
    };
  }, [isOpen]);

  useEffect(() => {
    if (!isGenerating) setRefused(false);
    if (!isRefused) return;
    const timer = setTimeout(() => setRefused(false), BLOCKED_NOTICE_MS);
    return () => clearTimeout(timer);
  }, [isGenerating, isRefused]);

  const choose = (account: AuthAccount) => {
    setOpen(false);
    if (account.isActive || isBlocked) return;
    if (account.needsReauth) beginAddAccount();
    else void switchAccount(account.id);
  };

  const add = () => {
    setOpen(false);
    if (isGenerating) setRefused(true);
    else if (!isSwitchingAccount) beginAddAccount();
  };

  return (
    <div ref={container} className={styles.switcher}>
      <button
        type="button"
        className={styles.trigger}
        data-testid="account-switcher-trigger"
        aria-label={t("settings:account.switcher.label")}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-disabled={isBlocked}
        title={isGenerating ? t("settings:account.switcher.blockedWhileGenerating") : undefined}
        onClick={() => {
          if (isGenerating) setRefused(true);
          else if (!isSwitchingAccount) setOpen(!isOpen);
        }}
      >
        <span className={styles.email}>{active?.email ?? email}</span>
        <PlanBadge plan={active?.plan} />
        <ChevronDownIcon size={12} className={styles.caret} />
      </button>
      {isRefused && (
        <span role="status" className={styles.refusal} data-testid="account-switcher-blocked">
          {t("settings:account.switcher.blockedShort")}
        </span>
      )}
      {isOpen && (
        <div
          className={styles.menu}
          data-drops-up={placement.dropsUp || undefined}
          style={{ maxHeight: placement.maxHeight }}
        >
          <div role="listbox" aria-label={t("settings:account.switcher.label")}>
            {accounts.map((account) => (
              <AccountOption
                key={account.id}
                account={account}
                onChoose={() => choose(account)}
                onRemove={() => setRemoving(account)}
              />
            ))}
          </div>
          <Button variant="quiet" className={styles.add} data-testid="account-add" onClick={add}>
            {t("settings:account.switcher.addAccount")}
          </Button>
        </div>
      )}
      {removing && (
        <ConfirmModal
          tone="danger"
          title={t("settings:account.switcher.remove", { email: removing.email })}
          onCancel={() => setRemoving(undefined)}
          actions={
            <>
              <Button autoFocus onClick={() => setRemoving(undefined)}>
                {t("common:buttons.cancel")}
              </Button>
              <Button
                variant="danger"
                onClick={() => {
                  setRemoving(undefined);
                  void removeAccount(removing.id);
                }}
              >
                {t("settings:account.switcher.removeShort")}
              </Button>
            </>
          }
        >
          {t("settings:account.switcher.confirmRemove", { email: removing.email })}
        </ConfirmModal>
      )}
    </div>
  );
}

/*
 * Draws the bar at the bottom of the sidebar, with the account menu, the caller's children and the
 * button for reports. The sign-in state determines the shown name and whether the last menu entry
 * signs in or out, while the host's offers determine whether that entry exists. The component
 * keeps no state of its own: choices go to the stores, to the bridge as an event, or to the parent
 * through `onOpenHelp`.
 */
import type { ReactNode } from "react";
import { SUPPORTED_UI_LANGUAGES, UI_LANGUAGE_NATIVE_NAMES } from "../../../contract";
import { raise } from "../../bridge";
import { hostOffers, useAuthStore, useGlobalStore } from "../../core";
import { useTranslation } from "../../i18n";
import { BugIcon, ChevronUpIcon, GlobeIcon, HelpIcon, IconButton, SettingsIcon, UserIcon } from "../../kit";
import { useErrorReportStore } from "../../transcript";
import { SlidingLabel } from "../parts/marks";
import { StudioMenu } from "../parts/StudioMenu";
import styles from "./sidebar.module.css";

export function StudioSidebarFooter({ onOpenHelp, children }: { onOpenHelp(): void; children: ReactNode }) {
  const { t } = useTranslation();
  const { authState, email, name, signOut, requestSignIn } = useAuthStore();
  const language = useGlobalStore((state) => state.language);
  // Only "skipped" makes a guest. In any other state the menu offers to sign out.
  const isGuest = authState === "skipped";
  // "  Sam Field " gives "Sam". A blank name gives an empty first word, which `||` passes over,
  // unlike `??`; then comes the part of the email before the @, and at last a general label. The
  // result mustn't be empty, because the avatar calls `toUpperCase` on its first character.
  const shownName = isGuest
    ? t(hostOffers("account") ? "common:studio.account.notSignedIn" : "common:studio.account.settings")
    : name?.trim().split(/\s+/)[0] || email?.split("@")[0] || t("common:labels.account");
  // Built on every render, but put into the menu only if the host offers accounts.
  const signInOrOut = {
    id: isGuest ? "signin" : "logout",
    label: t(isGuest ? "common:studio.account.signIn" : "common:studio.account.logout"),
    icon: <UserIcon />,
    separatorBefore: true,
    onSelect: () => void (isGuest ? requestSignIn() : signOut()),
  };
  // The avatar spreads the name into code points, because indexing the string could cut a
  // character such as an emoji in half.
  return (
    <div className={`${styles.bar} ${styles.footer}`}>
      <StudioMenu
        label={t("common:labels.account")}
        header={email}
        items={[
          {
            id: "settings",
            label: t("common:studio.account.settings"),
            icon: <SettingsIcon />,
            onSelect: () => raise("open-settings"),
          },
          {
            id: "language",
            label: t("common:studio.account.language"),
            icon: <GlobeIcon />,
            submenu: SUPPORTED_UI_LANGUAGES.map((code) => ({
              id: code,
              label: <span lang={code}>{UI_LANGUAGE_NATIVE_NAMES[code]}</span>,
              selected: code === language,
              // Choosing the language that is already set does nothing.
              onSelect: () => code !== language && useGlobalStore.getState().setLanguage(code),
            })),
          },
          { id: "help", label: t("common:studio.account.getHelp"), icon: <HelpIcon />, onSelect: onOpenHelp },
          ...(hostOffers("account") ? [signInOrOut] : []),
        ]}
      >
        {(trigger) => (
          <button
            type="button"
            className={styles.item}
            data-testid="studio-account"
            data-companion-target="settings-icon"
            {...trigger}
          >
            <span className={styles.avatar} aria-hidden="true">
              {[...shownName][0].toUpperCase()}
            </span>
            <SlidingLabel>{shownName}</SlidingLabel>
            <ChevronUpIcon size={13} />
          </button>
        )}
      </StudioMenu>
      {children}
      <IconButton
        icon={BugIcon}
        label={t(
          hostOffers("reports") ? "common:studio.account.sendFeedback" : "common:bugReport.local.title",
        )}
        tooltip={{ direction: "top" }}
        onClick={() => void useErrorReportStore.getState().open(null)}
      />
    </div>
  );
}

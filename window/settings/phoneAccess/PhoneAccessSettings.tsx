/*
 * Shows whether phones may connect: a switch, the details of the connection and a note about it.
 * `usePhoneAccessStatus` supplies the status and the setter. Switching on goes through the sign-in
 * guard, while switching off goes straight to the setter. The details and the note look up the
 * connection in the same table.
 */
import type { RemoteAccessStatus } from "../../../contract";
import { useTranslation } from "../../i18n";
import {
  SettingContainer,
  SettingDescription,
  SettingInfo,
  SettingsPage,
  type SettingsPageProps,
  SettingTitle,
  SwitchSetting,
} from "../../kit";
import styles from "./PhoneAccessSettings.module.css";
import { SignInRequiredNotice, useSignInRequiredGuard } from "./signInGuard";
import { usePhoneAccessStatus } from "./usePhoneAccessStatus";

/**
 * `tone` becomes the `data-tone` attribute, `text` ends a key under `phoneAccess.status`, and
 * `note` ends one under `phoneAccess.notes`. A new value in any row therefore needs a matching
 * translation.
 */
const CONNECTIONS = {
  connected: { tone: "positive", text: "connected", note: "connectedIdle" },
  connecting: { tone: "neutral", text: "connecting", note: "connecting" },
  unregistered: { tone: "warning", text: "notSetUp", note: "notSetUp" },
  unavailable: { tone: "warning", text: "unavailable", note: "unavailable" },
  off: { tone: "neutral", text: "off", note: "off" },
} as const;

/**
 * A connection that the table doesn't know is shown as off, instead of failing when the result is
 * destructured.
 */
const connectionOf = ({ connection }: RemoteAccessStatus) => CONNECTIONS[connection] ?? CONNECTIONS.off;

/**
 * Returns the last part of a text key. A connected computer with 0 clients gives "connectedIdle",
 * and one with 2 gives "connectedActive".
 */
function noteOf(status: RemoteAccessStatus | undefined, isLoading: boolean) {
  // Without a status, either the first read hasn't finished yet or no read has succeeded so far.
  if (!status) return isLoading ? "checking" : "unavailable";
  const { note } = connectionOf(status);
  return note === "connectedIdle" && status.attachedClientCount > 0 ? "connectedActive" : note;
}

export function PhoneAccessSettings({ isActive }: SettingsPageProps) {
  const { t } = useTranslation();
  const { status, isLoading, isSaving, setEnabled } = usePhoneAccessStatus(isActive);
  const { isNoticeVisible, guardEnable } = useSignInRequiredGuard();
  // The switch is disabled until a status is there, while a change is being saved, and when
  // `isForcedByEnv` is set, which also adds a second note.
  return (
    <SettingsPage>
      <SettingContainer id="setting-phone-access">
        <SettingTitle>{t("settings:phoneAccess.title")}</SettingTitle>
        <SettingInfo>{t("settings:phoneAccess.info")}</SettingInfo>
        <SwitchSetting
          label={t("settings:phoneAccess.allowToggle")}
          checked={status?.isEnabled ?? false}
          disabled={!status || isSaving || status.isForcedByEnv}
          onChange={(on) => (on ? guardEnable(() => setEnabled(true)) : void setEnabled(false))}
          testId="phone-access-toggle"
        />
        {isNoticeVisible && <SignInRequiredNotice />}
        {status && <Details {...status} />}
        <SettingDescription data-testid="phone-access-note">
          {t(`settings:phoneAccess.notes.${noteOf(status, isLoading)}`)}
        </SettingDescription>
        {status?.isForcedByEnv && (
          <SettingDescription>{t("settings:phoneAccess.notes.forcedByEnv")}</SettingDescription>
        )}
      </SettingContainer>
    </SettingsPage>
  );
}

/**
 * The status itself is the props object, because the caller spreads it. The number of phones is
 * left out unless the connection is up.
 */
function Details(status: RemoteAccessStatus) {
  const { t } = useTranslation();
  const { tone, text } = connectionOf(status);
  return (
    <dl className={styles.details}>
      <dt>{t("settings:phoneAccess.details.computerName")}</dt>
      <dd>{status.deviceName}</dd>
      <dt>{t("settings:phoneAccess.details.status")}</dt>
      <dd data-tone={tone}>{t(`settings:phoneAccess.status.${text}`)}</dd>
      {status.connection === "connected" && (
        <>
          <dt>{t("settings:phoneAccess.details.phonesConnected")}</dt>
          <dd>{status.attachedClientCount}</dd>
        </>
      )}
      <dt>{t("settings:phoneAccess.details.relay")}</dt>
      <dd className={styles.address}>{status.relayUrl}</dd>
    </dl>
  );
}

/*
 * Lists the terminal profiles in two sections, detected ones and the user's own, and lets the user
 * choose the default. Opening the page starts a detection, whose results arrive through the
 * profile store. Rows write the chosen id to the same store, which redraws the badge.
 */
import { useEffect } from "react";
import type { TerminalProfile } from "../../../contract";
import { useTranslation } from "../../i18n";
import {
  Badge,
  SettingContainer,
  SettingDescription,
  SettingInfo,
  SettingsPage,
  SettingTitle,
} from "../../kit";
import { getTerminalProfileIcon, useTerminalProfileStore } from "./profileStore";
import styles from "./TerminalSettingsPage.module.css";

/**
 * `source` selects the profiles of a section and `texts` its translations, so a new section needs
 * a title, an info and an empty text under that key.
 */
const SECTIONS = [
  { id: "setting-detected-profiles", texts: "detectedProfiles", source: "detected" },
  { id: "setting-custom-profiles", texts: "customProfiles", source: "user" },
] as const;

export function TerminalSettingsPage() {
  const { t } = useTranslation();
  const { profiles, detectProfiles } = useTerminalProfileStore();
  // `void` drops the return value, because React would take anything returned from an effect for
  // its cleanup function.
  useEffect(() => void detectProfiles(), [detectProfiles]);
  return (
    <SettingsPage className={styles.page}>
      {SECTIONS.map(({ id, texts, source }) => {
        // A section without profiles is still drawn, with its empty text in place of the rows.
        const listed = profiles.filter((profile) => profile.source === source);
        return (
          <SettingContainer key={id} id={id}>
            <SettingTitle>{t(`settings:terminal.${texts}.title`)}</SettingTitle>
            <SettingInfo>{t(`settings:terminal.${texts}.info`)}</SettingInfo>
            {listed.map((profile) => (
              <ProfileRow key={profile.id} {...profile} />
            ))}
            {listed.length === 0 && (
              <SettingDescription>{t(`settings:terminal.${texts}.empty`)}</SettingDescription>
            )}
          </SettingContainer>
        );
      })}
    </SettingsPage>
  );
}

function ProfileRow({ id, name, path, icon, source }: TerminalProfile) {
  const { t } = useTranslation();
  const { defaultProfileId, setDefaultProfile } = useTerminalProfileStore();
  const ProfileIcon = getTerminalProfileIcon(icon);
  const isDefault = id === defaultProfileId;
  // Only a detected profile that isn't the default yet can be chosen. A profile with the source
  // "user" is listed, but its row is disabled and shows no action.
  const canBeChosen = !isDefault && source === "detected";
  const choose = t("settings:terminal.setDefaultButton");
  return (
    <button
      type="button"
      className={styles.row}
      disabled={!canBeChosen}
      onClick={() => setDefaultProfile(id)}
    >
      <ProfileIcon size={16} />
      <span className={styles.texts}>
        <span className={styles.name}>{name}</span>
        <span className={styles.path} title={path}>
          {path}
        </span>
      </span>
      {isDefault && <Badge tone="accent">{t("settings:terminal.defaultBadge")}</Badge>}
      {canBeChosen && <span className={styles.action}>{choose}</span>}
    </button>
  );
}

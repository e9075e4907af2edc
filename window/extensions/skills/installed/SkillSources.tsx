/*
 * Lets the user switch the external skill sources on and off from a popover, and counts those that
 * are off. The state is in the skills store: each row reads its own source from there and writes
 * through `setSourceEnabled`, so the popover holds no copy and has nothing to save when it closes.
 * The count is exported as a hook, because the settings tab also needs it to decide whether the
 * list is shown.
 */
import { useState } from "react";
import { EXTERNAL_SKILL_SOURCES, type ExternalSkillSource } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { Badge, Button, Muted, Popover, ToggleSwitch } from "../../../kit";
import { Line, Text } from "../../parts/parts";
import parts from "../../parts/parts.module.css";
import { setSourceEnabled } from "../skillActions";
import { useSkillsStore } from "../skillsStore";
import styles from "./installed.module.css";

function SourceRow({ source }: { source: ExternalSkillSource }) {
  const { t } = useTranslation();
  // A source without an entry counts as on, since just an explicit `false` turns it off.
  // `useOffSourceCount` uses the same rule, and the two must agree or the badge contradicts the
  // switches.
  const isOn = useSkillsStore(({ sourceEnabled }) => sourceEnabled[source] !== false);
  // The count chooses the text too. A source that is off with a count of 3 shows the last seen
  // number, one that is off with 0 shows as paused, and one that is on shows its count even if
  // that is 0.
  const count = useSkillsStore(({ sourceLastSeenCount }) => sourceLastSeenCount[source] ?? 0);
  const label = t(`settings:skills.source.${source}`);
  return (
    <Line title={t("settings:skills.sourceFolders", { source })}>
      <span className={parts.grow}>{label}</span>
      <Muted>
        {isOn || count
          ? t(`settings:skillsSettingsTab.${isOn ? "sourceDetected" : "sourceLastSeen"}`, { count })
          : t("settings:skills.sourcePaused")}
      </Muted>
      <ToggleSwitch
        aria-label={t("settings:skillsSettingsTab.loadSkillsFrom", { label })}
        checked={isOn}
        onChange={(next) => setSourceEnabled(source, next)}
      />
    </Line>
  );
}

/**
 * The selector returns a number and not the filtered array, because `filter` makes a new array
 * each time, which would never compare equal to the one before.
 */
export const useOffSourceCount = () =>
  useSkillsStore(
    ({ sourceEnabled }) => EXTERNAL_SKILL_SOURCES.filter((source) => sourceEnabled[source] === false).length,
  );

/** Selects which other tools' skill folders are read. */
export function SkillSources() {
  const { t } = useTranslation();
  // Serves as both the open flag and the position: null means closed. The rectangle is measured at
  // the click, so it doesn't follow the button if the layout moves while the popover is open.
  const [anchorRect, setAnchorRect] = useState<DOMRect | null>(null);
  const offCount = useOffSourceCount();
  return (
    <>
      <Button
        small
        id="setting-skills-sources"
        className={parts.end}
        title={t("settings:skills.sourcesTriggerTitle")}
        aria-haspopup="dialog"
        aria-expanded={anchorRect !== null}
        onClick={(event) => setAnchorRect(event.currentTarget.getBoundingClientRect())}
      >
        {t("settings:skills.sources")}
        {offCount > 0 && (
          <Badge tone="warning">{`${offCount}\u00a0${t("settings:skills.sourceOffSuffix")}`}</Badge>
        )}
      </Button>
      {anchorRect && (
        <Popover
          role="dialog"
          aria-label={t("settings:skills.skillSourcesAria")}
          className={styles.sources}
          anchorRect={anchorRect}
          onClose={() => setAnchorRect(null)}
        >
          <strong>{t("settings:skills.skillSourcesAria")}</strong>
          <Text>{t("settings:skills.sourceDescription")}</Text>
          {EXTERNAL_SKILL_SOURCES.map((source) => (
            <SourceRow key={source} source={source} />
          ))}
        </Popover>
      )}
    </>
  );
}

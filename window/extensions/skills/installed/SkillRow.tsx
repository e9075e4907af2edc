/*
 * Renders one installed skill as a card that opens to its details, with an on/off switch beside
 * it. The row derives everything from the skill object it's given and keeps just the expanded flag
 * itself. Switching goes straight to `toggleSkill`, while an uninstall is passed up to the caller,
 * which answers through `isPendingRemoval`. That flag makes the whole row inert, so neither the
 * card nor the switch can be used during the removal.
 */
import { memo, useId, useState } from "react";
import { isCallableSkill, type Skill, type SkillScope } from "../../../../contract";
import { Trans, useTranslation } from "../../../i18n";
import { Badge, ToggleSwitch } from "../../../kit";
import { Card, Chevron, Mono } from "../../parts/parts";
import parts from "../../parts/parts.module.css";
import { toggleSkill } from "../skillActions";
import { scopeCategory } from "../skillPlaces";
import styles from "./installed.module.css";
import { SkillDetails } from "./SkillDetails";

interface SkillRowProps {
  skill: Skill;
  isPendingRemoval: boolean;
  /**
   * Takes the scope as well as the name, because the name alone doesn't say which installed copy
   * is meant.
   */
  onRequestUninstall(name: string, scope: SkillScope): void;
}

/**
 * `memo` compares the props by identity, so the caller has to pass a stable `onRequestUninstall`.
 * A new function on each render would make every row render again.
 */
export const SkillRow = memo(({ skill, isPendingRemoval, onRequestUninstall }: SkillRowProps) => {
  const { t } = useTranslation();
  // Both parts of the button's label are built from this id: the button itself and the hidden span
  // with the suffix `-action`. The two uses of the suffix must stay equal, or the action is
  // missing from the accessible name.
  const id = useId();
  const [isExpanded, setExpanded] = useState(false);
  const { name, description, shadowedBy, version, disableModelInvocation: isManual } = skill;
  // A shadowed skill has its switch disabled whatever this value is, and the switch's title tests
  // `shadowedBy` before `isOn` for the same reason.
  const isOn = isCallableSkill(skill);
  const tone = scopeCategory(skill.scope);
  // Falsy unless another version shadows this one. The collapsed row has room for one hint, and
  // this one wins: a manual skill shadowed by 2.1.0 shows the text about 2.1.0, though both badges
  // appear.
  const activeVersion = shadowedBy && t("settings:skillRow.activeVersion", { version: shadowedBy });
  return (
    <div className={styles.skill} inert={isPendingRemoval}>
      <Card tone={tone} className={parts.grow}>
        <button
          type="button"
          className={`${parts.opener} ${styles.head}`}
          id={id}
          // The accessible name also has the visible text, since voice control finds the button by that.
          aria-labelledby={`${id}-action ${id}`}
          aria-expanded={isExpanded}
          data-off={!isOn || undefined}
          data-shadowed={shadowedBy}
          onClick={() => setExpanded(!isExpanded)}
        >
          <Chevron />
          <span className={parts.grow}>
            <span className={`${styles.name} ${parts.cut}`}>{name}</span>
            <span className={styles.summary} title={description}>
              {description}
            </span>
            {!isExpanded && (activeVersion || isManual) && (
              <span
                className={styles.summary}
                title={activeVersion || t("settings:skillRow.manualOnlyHintFull", { name })}
              >
                {activeVersion || (
                  <Trans
                    i18nKey="settings:skillRow.manualOnlyHintShort"
                    values={{ name }}
                    components={{ code: <Mono /> }}
                  />
                )}
              </span>
            )}
          </span>
          {shadowedBy && (
            <Badge tone="warning" title={t("settings:skillRow.shadowedBadgeTitle", { version: shadowedBy })}>
              {t("settings:skills.overriddenBadge")}
            </Badge>
          )}
          {isManual && (
            <Badge tone="info" title={t("settings:skills.manualBadgeTitle")}>
              {t("settings:skills.manualBadge")}
            </Badge>
          )}
          <Badge tone={tone} title={skill.baseDir}>
            {t(`settings:skills.source.${skill.source}`)}
          </Badge>
          {version && <Badge>{`v${version}`}</Badge>}
        </button>
        <span id={`${id}-action`} hidden>
          {t("settings:skillRow.toggleDetails", { name })}
        </span>
        {isExpanded && (
          <SkillDetails skill={skill} onUninstall={() => onRequestUninstall(name, skill.scope)} />
        )}
      </Card>
      <ToggleSwitch
        className={styles.switch}
        checked={isOn}
        disabled={Boolean(shadowedBy)}
        title={t(
          `settings:skills.${shadowedBy ? "cantEnableTitle" : isOn ? "disableThisSkill" : "enableThisSkill"}`,
        )}
        aria-label={name}
        onChange={(next) => toggleSkill(skill, next)}
      />
    </div>
  );
});

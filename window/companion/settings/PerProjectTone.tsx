/*
 * Lets the user override the general work style for the current project, one axis per row. The
 * parent holds two sets of values, the general ones and those set for this project alone, and
 * loads them on mount, when the window gets focus and after a save. A row shows the project's own
 * value if there is one and otherwise the general one. Without a project only an explanation is
 * shown.
 */
import { useCallback, useEffect, useState } from "react";
import { WORK_STYLE_AXES, type WorkStyle, type WorkStyleAxis } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { useTranslation } from "../../i18n";
import {
  Button,
  InlineResultLine,
  ResponsiveChoice,
  SettingContainer,
  SettingDescription,
  SettingInfo,
  SettingLabel,
  SettingRow,
  SettingTitle,
  useCompactWidth,
  useWindowEvent,
} from "../../kit";
import styles from "./CompanionSettingsPage.module.css";

const AXES = Object.keys(WORK_STYLE_AXES) as WorkStyleAxis[];
const TEXTS = "settings:companion.perProjectTone";

export function PerProjectTone({ projectRoot }: { projectRoot: string | null }) {
  const { t } = useTranslation();
  const { ref, isCompact } = useCompactWidth<HTMLElement>(560);
  // The order matters: general values first, the project's own second, as load() requests them.
  const [[general, scoped], setStyles] = useState<WorkStyle[]>([{}, {}]);
  const load = useCallback(async () => {
    if (!projectRoot) return;
    const { getWorkStyle } = window.profileAPI;
    // Both requests have to succeed. If either fails, the values already shown stay as they are.
    await Promise.all([getWorkStyle(), getWorkStyle({ projectRoot, scopedOnly: true })]).then(
      setStyles,
      () => {},
    );
  }, [projectRoot]);
  // The return value of onForgotten serves as the effect's cleanup. When facts are forgotten, both
  // sets are emptied without asking the host again.
  useEffect(() => {
    void load();
    return window.profileAPI.onForgotten(() => setStyles([{}, {}]));
  }, [load]);
  // Another window may have changed the setting.
  useWindowEvent("focus", () => void load());

  return (
    <SettingContainer ref={ref} id="setting-companion-per-project-tone">
      <SettingTitle>{t(`${TEXTS}.title`)}</SettingTitle>
      <SettingInfo>{t(`${TEXTS}.${projectRoot ? "infoWithProject" : "infoNoProject"}`)}</SettingInfo>
      {projectRoot && (
        <>
          <SettingInfo>
            {t(`${TEXTS}.currentProjectLabel`)} {projectRoot}
          </SettingInfo>
          {AXES.map((axis) => (
            <AxisRow
              key={axis}
              {...{ axis, projectRoot, isCompact, load }}
              general={general[axis]?.value}
              own={scoped[axis]?.value}
            />
          ))}
          <SettingDescription>{t(`${TEXTS}.description`)}</SettingDescription>
        </>
      )}
    </SettingContainer>
  );
}

interface AxisRowProps {
  axis: WorkStyleAxis;
  projectRoot: string;
  general?: string;
  own?: string;
  isCompact: boolean;
  load(): Promise<void>;
}

function AxisRow({ axis, projectRoot, general, own, isCompact, load }: AxisRowProps) {
  const { t } = useTranslation();
  /** the new value, shown while it's being saved */
  const [saving, setSaving] = useState<{ value?: string }>();
  const [error, setError] = useState<string>();
  const label = t(`${TEXTS}.axes.${axis}.label`);
  const nameOf = (value: string) => t(`${TEXTS}.axes.${axis}.values.${value}`, value);
  const hint = t(`${TEXTS}.globalHint`, { value: general ? nameOf(general) : "—" });
  // Tests saving itself, not its value, because a reset is saved as { value: undefined }. If own
  // is "brief" during a reset, chosen is already undefined and the row shows the general value.
  const chosen = saving ? saving.value : own;

  async function save(value?: string): Promise<void> {
    // One save at a time per row; a choice made meanwhile is ignored.
    if (saving) return;
    setSaving({ value });
    const { setWorkStyleAxis, clearWorkStyleScope } = window.profileAPI;
    // No value means removing the project's override, so the general one applies again.
    const asked = value
      ? setWorkStyleAxis({ axis, value, projectRoot })
      : clearWorkStyleScope({ axis, projectRoot });
    const answer = await asked.catch((error) => ({ ok: false, error: getHostErrorMessage(error) }));
    setError(answer.error);
    // Reloaded before saving is cleared; otherwise the row would briefly fall back to the old
    // value.
    if (answer.ok) await load();
    setSaving(undefined);
  }

  return (
    <>
      <SettingRow>
        <SettingLabel className={styles.axis}>
          {label} <small>{hint}</small>
        </SettingLabel>
        <ResponsiveChoice
          isCompact={isCompact}
          className={chosen ? "" : styles.inherited}
          label={t(`${TEXTS}.overrideAria`, { label })}
          placeholder={hint}
          value={chosen ?? general}
          options={WORK_STYLE_AXES[axis].map((id: string) => ({ id, label: nameOf(id) }))}
          extraItems={
            chosen ? [{ id: "reset", label: t(`${TEXTS}.resetToGlobal`), onSelect: () => void save() }] : []
          }
          onChange={save}
        />
        {!isCompact && (
          <Button
            variant="quiet"
            style={{ visibility: chosen ? undefined : "hidden" }}
            aria-label={t(`${TEXTS}.resetAria`, { label })}
            onClick={() => save()}
          >
            {t(`${TEXTS}.useGlobal`)}
          </Button>
        )}
      </SettingRow>
      {error && <InlineResultLine tone="error">{t(`${TEXTS}.saveError`, { error })}</InlineResultLine>}
    </>
  );
}

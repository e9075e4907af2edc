/*
 * One row of the routine editor lets the user pick a trigger's kind, fill in the fields of that
 * kind and see the next runs. The trigger itself isn't held here: each edit builds a new
 * `TriggerRow`, passes it to `onChange`, and the result comes back as `value`. A change of kind
 * goes through `withKind`, while the other edits replace single fields. The preview derives a cron
 * expression from the row and asks the routines store for the run times.
 */
import { useEffect, useState } from "react";
import {
  clampMinute,
  clampMinuteInterval,
  cronOfTrigger,
  DEFAULT_TRIGGER_TIME,
  localTimeZone,
  type TriggerParams,
  type TriggerRow,
} from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, ErrorText, Muted, Row, Segmented, Stack, TextInput } from "../../kit";
import { useRoutinesStore } from "../stores/routinesStore";
import { formatShortDateTime } from "../texts/times";
import styles from "./editor.module.css";
import { withKind } from "./triggerRows";

/**
 * The order is that of the choices on screen, and each id is also the last part of a translation
 * key.
 */
const KINDS = ["once", "minutes", "hourly", "daily", "weekdays", "weekly", "custom"] as const;
/**
 * Starts on Monday, while the stored weekday counts from Sunday as 0. The weekly fields convert
 * between the two.
 */
const WEEK = ["mon", "tue", "wed", "thu", "fri", "sat", "sun"] as const;

interface KindProps {
  value: TriggerRow;
  onChange(row: TriggerRow): void;
}

interface TriggerEditorRowProps extends KindProps {
  index: number;
  canRemove: boolean;
  onRemove(): void;
}

export function TriggerEditorRow({ value, index, canRemove, onChange, onRemove }: TriggerEditorRowProps) {
  const { t } = useTranslation();
  const label = index
    ? t("routines:trigger.triggerLabelNumbered", { number: index + 1 })
    : t("routines:trigger.triggerLabel");
  return (
    <Stack className={styles.trigger} role="group" aria-label={label}>
      <Row className={styles.triggerHead}>
        <span className={styles.caption}>{label}</span>
        {canRemove && (
          <Button variant="quiet" onClick={onRemove}>
            {t("routines:trigger.remove")}
          </Button>
        )}
      </Row>
      <Segmented
        label={label}
        className={styles.choices}
        value={value.kind}
        options={KINDS.map((id) => ({ id, label: t(`routines:trigger.kind.${id}`) }))}
        onChange={(kind) => kind !== value.kind && onChange(withKind(value, kind))}
      />
      <Row key={value.kind}>
        <KindFields value={value} onChange={onChange} />
        {value.tz && value.tz !== localTimeZone() && value.kind !== "once" && <Muted>{value.tz}</Muted>}
      </Row>
      <Preview row={value} />
    </Stack>
  );
}

/** Formats a time as a date and time field needs it: local, without seconds. */
const localText = (time: number) =>
  new Date(time - new Date(time).getTimezoneOffset() * 60_000).toISOString().slice(0, 16);

/**
 * The date and time fields take a `defaultValue`, so they read the row only when mounted. The
 * `key` on the surrounding `Row` mounts them anew when the kind changes.
 */
function KindFields({ value, onChange }: KindProps) {
  const { t } = useTranslation();
  const { kind, params, cron, runAt } = value;
  // Merges into the existing parameters, so that choosing another weekday keeps the time.
  const set = (changed: TriggerParams) => onChange({ ...value, params: { ...params, ...changed } });

  // The field's text has no time zone and is parsed as local time, which reverses `localText`. An
  // emptied field parses to NaN, which `|| null` stores as null.
  if (kind === "once")
    return (
      <TextInput
        type="datetime-local"
        aria-label={t("routines:trigger.kind.once")}
        defaultValue={runAt ? localText(runAt) : undefined}
        onChange={({ target }) => onChange({ ...value, runAt: Date.parse(target.value) || null })}
      />
    );
  if (kind === "custom")
    return (
      <TextInput
        className={styles.cron}
        spellCheck={false}
        aria-label={t("routines:trigger.cronPlaceholder")}
        placeholder={t("routines:trigger.cronPlaceholder")}
        value={cron ?? ""}
        onChange={({ target }) => onChange({ ...value, cron: target.value })}
      />
    );
  if (kind === "minutes")
    return (
      <>
        <MinuteField
          label={t("routines:trigger.minutesEvery")}
          least={1}
          value={params?.interval ?? 15}
          onChange={(typed) => set({ interval: clampMinuteInterval(typed) })}
        />
        {t("routines:trigger.minutesUnit")}
      </>
    );
  if (kind === "hourly")
    return (
      <MinuteField
        label={t("routines:trigger.hourlyAtMinute")}
        least={0}
        value={params?.minute ?? 0}
        onChange={(typed) => set({ minute: clampMinute(typed) })}
      />
    );
  // Daily, weekdays and weekly end up here. The weekday is shifted both ways: stored 1 gives (1 +
  // 6) % 7 = 0, "mon", and stored 0 gives 6, "sun"; choosing "sun" stores (6 + 1) % 7 = 0. The
  // padding turns "9:00" into "09:00", since a time field rejects an hour of one digit.
  return (
    <>
      {kind === "weekly" && (
        <Segmented
          label={t("routines:trigger.kind.weekly")}
          className={styles.choices}
          value={WEEK[((params?.weekday ?? 1) + 6) % 7]}
          options={WEEK.map((id) => ({ id, label: t(`routines:trigger.weekday.${id}`) }))}
          onChange={(day) => set({ weekday: (WEEK.indexOf(day) + 1) % 7 })}
        />
      )}
      {t("routines:trigger.dailyAt")}
      <TextInput
        type="time"
        aria-label={t("routines:trigger.dailyAt")}
        defaultValue={String(params?.time || DEFAULT_TRIGGER_TIME).padStart(5, "0")}
        onChange={({ target }) => set({ time: target.value })}
      />
    </>
  );
}

interface MinuteFieldProps {
  label: string;
  least: number;
  value: number;
  onChange(typed: number): void;
}

/**
 * Keeps the typed text until the field loses the focus. If an emptied field jumped to "1" at once, typing 5 would give
 * 15.
 */
function MinuteField({ label, least, value, onChange }: MinuteFieldProps) {
  // Null while nobody is typing; the field then shows the stored value.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <>
      {label}
      <TextInput
        type="number"
        className={styles.number}
        aria-label={label}
        min={least}
        max={59}
        value={typed ?? value}
        onChange={({ target }) => {
          setTyped(target.value);
          // The caller gets the number at each keystroke, and an emptied field counts as 0. After
          // a blur the field shows what the caller made of it.
          onChange(Number(target.value));
        }}
        onBlur={() => setTyped(null)}
      />
    </>
  );
}

function Preview({ row }: { row: TriggerRow }) {
  const { t } = useTranslation();
  // Undefined until the first answer, when a blank line is shown. An empty array is an answer too
  // and leads to the error text. Earlier times stay visible until newer ones arrive.
  const [times, setTimes] = useState<number[]>();
  const { kind, runAt = null, tz = localTimeZone() } = row;
  const cron = cronOfTrigger(row);
  useEffect(() => {
    // Answers can arrive out of order while the user types. The cleanup marks the earlier request
    // as outdated, so that its answer can't replace a newer one.
    let isCurrent = true;
    const { previewRuns } = useRoutinesStore.getState();
    void previewRuns({ kind, cron, runAt, tz, count: 3 }).then((next) => isCurrent && setTimes(next));
    return () => {
      isCurrent = false;
    };
  }, [kind, cron, runAt, tz]);

  if (!times) return <Muted>&nbsp;</Muted>;
  if (times.length > 0)
    return (
      <Muted>{t("routines:trigger.nextRuns", { runs: times.map(formatShortDateTime).join(" · ") })}</Muted>
    );
  return (
    <ErrorText>
      {t(kind === "custom" ? "routines:trigger.invalidCron" : "routines:trigger.noUpcomingRuns")}
    </ErrorText>
  );
}

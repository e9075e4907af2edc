/*
 * Small building blocks shared by the benchmark views: titled sections, links, progress bars and
 * form fields. The fields hold no state of their own. They show the value they are given and
 * report a change through a callback, so a choice becomes visible only when the caller passes the
 * new value back.
 */
import { type ReactNode, useId } from "react";
import { useTranslation } from "../i18n";
import { CheckIcon, ProgressBar, Select, SettingContainer, SettingTitle } from "../kit";
import styles from "./benchmarks.module.css";

export const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <SettingContainer>
    <SettingTitle>{title}</SettingTitle>
    <div className={styles.column}>{children}</div>
  </SettingContainer>
);

export const OutsideLink = ({ href, children }: { href: string; children: ReactNode }) => (
  <a href={href} target="_blank" rel="noreferrer" className={styles.link}>
    {children}
  </a>
);

export const ProgressTrack = ({
  value,
  label,
  active,
}: {
  /**
   * Passed on unchanged as a percentage, so a fraction must be multiplied by 100 first.
   */
  value: number;
  label: string;
  /**
   * An inactive track is muted and has no sweep animation.
   */
  active: boolean;
}) => (
  <ProgressBar
    label={label}
    percent={value}
    isMuted={!active}
    sweep={active ? "fill" : undefined}
    className={styles.track}
  />
);

interface ChoiceListProps<Option extends string> {
  label: string;
  options: readonly Option[];
  /**
   * Plain strings, so a name that is no longer among the options is allowed. It just ticks
   * nothing.
   */
  chosen: readonly string[];
  /**
   * Also called for an option that is already chosen, which lets the caller untick it.
   */
  onChoose(option: Option): void;
  /**
   * If it returns null or undefined, the option's own text is shown.
   */
  describe?(option: Option): ReactNode;
}

/** Shows all options, with the chosen ones ticked. The caller decides whether one or several can be chosen. */
export function ChoiceList<Option extends string>({
  label,
  options,
  chosen,
  onChoose,
  describe,
}: ChoiceListProps<Option>) {
  const { t } = useTranslation();
  return (
    <fieldset className={styles.field}>
      <legend>{label}</legend>
      <div className={styles.choices}>
        {options.map((option) => (
          <button
            key={option}
            type="button"
            aria-pressed={chosen.includes(option)}
            onClick={() => onChoose(option)}
          >
            <span className={styles.cut} title={option}>
              {describe?.(option) ?? option}
            </span>
            {chosen.includes(option) && <CheckIcon size={14} />}
          </button>
        ))}
        {!options.length && <p className={styles.empty}>{t("settings:benchmark.noModelsAvailable")}</p>}
      </div>
    </fieldset>
  );
}

/**
 * Counts from 1 and includes the limit: 3 gives 1, 2, 3, and 0 gives an empty list.
 */
export const upTo = (most: number): number[] => Array.from({ length: most }, (_, index) => index + 1);

interface FieldProps<Value> {
  label: string;
  note?: string;
  value: Value;
  onChange(value: Value): void;
}

/**
 * A select reports text, so the choice is converted back to a number before the caller gets it.
 * The value should be one of the options, or the select can't show it.
 */
export function NumberChoice({
  label,
  note,
  value,
  options,
  onChange,
}: FieldProps<number> & { options: number[] }) {
  const id = useId();
  return (
    <div className={styles.field}>
      <label htmlFor={id}>{label}</label>
      <Select id={id} value={value} onChange={(event) => onChange(Number(event.target.value))}>
        {options.map((option) => (
          <option key={option}>{option}</option>
        ))}
      </Select>
      {note && <p className={styles.note}>{note}</p>}
    </div>
  );
}

/**
 * The id goes to the checkbox itself, while the title becomes the legend of the group around it.
 */
export const TickBox = ({
  id,
  title,
  label,
  note,
  value,
  onChange,
}: FieldProps<boolean> & { id?: string; title?: string }) => (
  <fieldset className={styles.field}>
    {title && <legend>{title}</legend>}
    <label className={styles.tick}>
      <input id={id} type="checkbox" checked={value} onChange={(event) => onChange(event.target.checked)} />
      {label}
    </label>
    {note && <p className={styles.note}>{note}</p>}
  </fieldset>
);

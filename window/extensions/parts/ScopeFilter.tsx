/*
 * Shows the scopes of a list with their counts and reports the one the user picks. Where space is
 * short it's a single choice control, otherwise a row of toggle chips. The caller owns the
 * selected value and does the filtering.
 */
import { useTranslation } from "../../i18n";
import { ChipButton, ResponsiveChoice, Row, type Tone } from "../../kit";
import { Dot } from "./parts";
import styles from "./parts.module.css";

interface ScopeFilterProps<Id extends string> {
  options: { id: Id; label: string; title?: string; count: number }[];
  value: Id;
  /**
   * `NoInfer` keeps the handler from widening `Id`, which is inferred from the options and the
   * value alone.
   */
  onChange(id: NoInfer<Id>): void;
  isCompact: boolean;
}

/** Filters a list by scope. Each scope has the same colour as its cards. */
export function ScopeFilter<Id extends Tone | "all">({
  options,
  value,
  onChange,
  isCompact,
}: ScopeFilterProps<Id>) {
  const label = useTranslation().t("settings:responsive.scopeLabel");
  // "all" isn't a tone, so its dot is neutral; the other ids are tones themselves.
  const toneOf = (id: Tone | "all") => (id === "all" ? "neutral" : id);
  if (isCompact)
    return (
      <ResponsiveChoice
        isCompact
        label={label}
        value={value}
        onChange={onChange}
        options={options.map(({ id, label, count }) => ({
          id,
          label,
          icon: <Dot tone={toneOf(id)} />,
          trailing: String(count),
        }))}
      />
    );
  // Only the chips use `title`, and the "all" chip gets no tone at all.
  return (
    <Row role="group" aria-label={label}>
      {options.map(({ id, label, title, count }) => (
        <ChipButton
          key={id}
          tone={id === "all" ? undefined : toneOf(id)}
          title={title}
          aria-pressed={id === value}
          onClick={() => onChange(id)}
        >
          {label}
          <span className={styles.count}>{count}</span>
        </ChipButton>
      ))}
    </Row>
  );
}

import type { ReactNode } from "react";
import { radioGroupArrowNav } from "./radioGroupArrowNav";
import styles from "./Segmented.module.css";

interface ChoiceOption<Id extends string = string> {
  id: Id;
  label: ReactNode;
  icon?: ReactNode;
  trailing?: ReactNode;
  disabled?: boolean;
}

export interface SegmentedProps<Id extends string> {
  /** the accessible name */
  label: string;
  value: Id | undefined;
  options: readonly ChoiceOption<Id>[];
  onChange: (id: Id) => void;
  /** an option's test id is this prefix, "-" and the option's id */
  testIdPrefix?: string;
  className?: string;
}

/** A choice between a few options, all of them visible. */
export function Segmented<Id extends string>({
  label,
  value,
  options,
  onChange,
  testIdPrefix,
  className = "",
}: SegmentedProps<Id>) {
  // If no option is chosen, the first enabled one can be reached with Tab.
  const inTabOrder =
    options.find(({ id }) => id === value)?.id ?? options.find(({ disabled }) => !disabled)?.id;
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={`${styles.group} ${className}`}
      onKeyDown={(event) => {
        const reached = radioGroupArrowNav(event);
        if (!reached) return;
        reached.button.focus();
        onChange(options[reached.index].id);
      }}
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio input can't hold an icon and a label
        <button
          type="button"
          role="radio"
          key={option.id}
          aria-checked={option.id === value}
          disabled={option.disabled}
          tabIndex={option.id === inTabOrder ? 0 : -1}
          data-testid={testIdPrefix && `${testIdPrefix}-${option.id}`}
          className={styles.option}
          onClick={() => onChange(option.id)}
        >
          {option.icon}
          {option.label}
        </button>
      ))}
    </div>
  );
}

/*
 * Offers one choice in two forms. If isCompact is false, the shared props go to Segmented;
 * otherwise the options become radio items in the menu of a MenuButton, followed by the extra
 * items. Either way a pick reports the option's id through onChange, and the caller has to pass
 * the new value back.
 */
import type { ReactNode } from "react";
import { ChevronDownIcon } from "./icons";
import type { MenuItem } from "./Menu";
import { MenuButton } from "./MenuButton";
import styles from "./ResponsiveChoice.module.css";
import { Segmented, type SegmentedProps } from "./Segmented";

interface ResponsiveChoiceProps<Id extends string> extends SegmentedProps<Id> {
  isCompact: boolean;
  /** further entries in the compact menu, after the options */
  extraItems?: readonly MenuItem[];
  valueIcon?: ReactNode;
  placeholder?: string;
}

/** A choice between options that are shown side by side, or in a menu if there's little room. */
export function ResponsiveChoice<Id extends string>({
  isCompact,
  extraItems = [],
  valueIcon,
  placeholder,
  ...choice
}: ResponsiveChoiceProps<Id>) {
  if (!isCompact) return <Segmented {...choice} />;
  const { label, value, options, onChange, testIdPrefix, className = "" } = choice;
  // Undefined if the value matches no option; the button then shows the placeholder, or else the
  // label.
  const selected = options.find(({ id }) => id === value);
  // An accessible name has to be plain text, so a label made of elements is left out: "Order:
  // Second" for a string, otherwise just "Order".
  const selectedName = typeof selected?.label === "string" ? `: ${selected.label}` : "";
  return (
    <MenuButton
      ariaLabel={label}
      items={[
        ...options.map((option) => ({
          ...option,
          selected: option.id === value,
          testId: testIdPrefix && `${testIdPrefix}-${option.id}`,
          onSelect: () => onChange(option.id),
        })),
        ...extraItems,
      ]}
    >
      {(button) => (
        <button
          type="button"
          aria-label={label + selectedName}
          className={`${styles.value} ${className}`}
          {...button}
        >
          {valueIcon}
          <span className={styles.label}>{selected?.label ?? placeholder ?? label}</span>
          <span className={styles.caret} aria-hidden="true">
            <ChevronDownIcon size={12} />
          </span>
        </button>
      )}
    </MenuButton>
  );
}

import { type ReactNode, useState } from "react";
import { ChevronDownIcon } from "./icons";
import { Menu, type MenuItem } from "./Menu";
import styles from "./ResponsiveChoice.module.css";
import { Segmented, type SegmentedProps } from "./Segmented";

interface ResponsiveChoiceProps<Id extends string> extends SegmentedProps<Id> {
  isCompact: boolean;
  /** more entries of the compact menu, after the options */
  extraItems?: readonly MenuItem[];
  valueIcon?: ReactNode;
  placeholder?: string;
}

/** A choice whose options stand side by side, or in a menu where space is short. */
export function ResponsiveChoice<Id extends string>({
  isCompact,
  extraItems = [],
  valueIcon,
  placeholder,
  ...choice
}: ResponsiveChoiceProps<Id>) {
  const [anchorRect, setAnchorRect] = useState<DOMRect | null>(null);
  if (!isCompact) return <Segmented {...choice} />;
  const { label, value, options, onChange, testIdPrefix, className = "" } = choice;
  const selected = options.find(({ id }) => id === value);
  const selectedName = typeof selected?.label === "string" ? `: ${selected.label}` : "";
  return (
    <>
      <button
        type="button"
        aria-label={label + selectedName}
        aria-haspopup="menu"
        aria-expanded={anchorRect !== null}
        className={`${styles.value} ${className}`}
        onClick={(event) => setAnchorRect(event.currentTarget.getBoundingClientRect())}
      >
        {valueIcon}
        <span className={styles.label}>{selected?.label ?? placeholder ?? label}</span>
        <span className={styles.caret} aria-hidden="true">
          <ChevronDownIcon size={12} />
        </span>
      </button>
      {anchorRect && (
        <Menu
          anchorRect={anchorRect}
          ariaLabel={label}
          onClose={() => setAnchorRect(null)}
          items={[
            ...options.map((option) => ({
              ...option,
              selected: option.id === value,
              testId: testIdPrefix && `${testIdPrefix}-${option.id}`,
              onSelect: () => onChange(option.id),
            })),
            ...extraItems,
          ]}
        />
      )}
    </>
  );
}

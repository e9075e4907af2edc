/*
 * Small building blocks that give the settings pages a common look: text styles, cards, fields,
 * groups and tabs. They hold no state. Most pass further props on to their element, and coloured
 * ones take their colour from a tone through an inline style.
 */
import type { ComponentProps, ReactNode } from "react";
import { ChevronRightIcon, styledElement, type Tone, toneStyle } from "../../kit";
import styles from "./parts.module.css";

/** Places its children side by side. */
export const Line = styledElement("div", styles.line);
export const Text = styledElement("p", styles.text);
export const PageTitle = styledElement("h3", styles.title);
export const Heading = styledElement("h4", styles.heading);

export const Dot = ({ tone = "neutral" }: { tone?: Tone }) => (
  <span className={styles.dot} style={toneStyle(tone)} />
);
/**
 * `className` is taken out and added to the card's own class. A `style` from the caller comes
 * later in the spread and replaces the tone's style completely.
 */
export const Card = ({
  tone = "neutral",
  className = "",
  ...props
}: ComponentProps<"div"> & { tone?: Tone }) => (
  <div className={`${styles.card} ${className}`} style={toneStyle(tone)} {...props} />
);
/**
 * The props come last, so a `className` given here replaces the link style instead of adding to
 * it. `Mono` and `Output` behave the same way.
 */
export const LinkButton = (props: ComponentProps<"button">) => (
  <button type="button" className={styles.link} {...props} />
);
export const Mono = (props: ComponentProps<"code">) => <code className={styles.mono} {...props} />;
export const Output = (props: ComponentProps<"pre">) => <pre className={styles.output} {...props} />;
/** Rotates when its parent has `aria-expanded`. */
export const Chevron = () => <ChevronRightIcon size={14} className={styles.chevron} />;

export const Group = ({ title, children }: { title: ReactNode; children: ReactNode }) => (
  <div className={styles.group}>
    <Heading>{title}</Heading>
    {children}
  </div>
);

/**
 * The label element wraps the control, which ties them together without an id.
 */
export const Field = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
  <label className={styles.field}>
    <span>{label}</span>
    {children}
  </label>
);

interface TabsProps<Id extends string> {
  /**
   * Maps each id to its label. The tabs appear in the order of the object's keys.
   */
  tabs: Record<Id, string>;
  value: Id;
  onChange(id: NoInfer<Id>): void;
}

export const Tabs = <Id extends string>({ tabs, value, onChange }: TabsProps<Id>) => (
  <div role="tablist" className={styles.tabs}>
    {(Object.keys(tabs) as Id[]).map((id) => (
      <button
        key={id}
        type="button"
        role="tab"
        aria-selected={id === value}
        className={styles.tab}
        onClick={() => onChange(id)}
      >
        {tabs[id]}
      </button>
    ))}
  </div>
);

import type { ComponentProps } from "react";
import { Button } from "./Button";
import styles from "./layout.module.css";
import { ErrorText } from "./messages";
import { styledElement } from "./styledElement";

export const SettingsPage = styledElement("div", `settings-tab-content ${styles.page}`);

/** The frame of a section. The settings search scrolls to it by its id, which starts with "setting-". */
export const SettingContainer = styledElement("section", styles.container);
export const SettingTitle = styledElement("h3", styles.title);
export const SettingSection = styledElement("div", styles.section);
export const SettingInfo = styledElement("p", styles.info);
export const SettingLabel = styledElement("div", styles.label);
/** A note below a row. */
export const SettingDescription = styledElement("p", styles.description);
/** The heading of a group in a section. */
export const SectionHeader = styledElement("h4", styles.groupHeader);

interface SettingRowProps extends ComponentProps<"div"> {
  /** the side with the spacing */
  spacingPosition?: "top" | "bottom";
}

/** A label, followed by controls. */
export const SettingRow = ({ spacingPosition = "bottom", className = "", ...props }: SettingRowProps) => (
  <div className={`${styles.row} ${styles[spacingPosition]} ${className}`} {...props} />
);

interface DisabledSectionProps extends ComponentProps<"div"> {
  disabled: boolean;
}

/** Settings that only have an effect while another one is on. */
export const DisabledSection = ({ disabled, ...props }: DisabledSectionProps) => (
  <SettingSection inert={disabled} data-disabled={disabled || undefined} {...props} />
);

export const Input = styledElement("input", styles.input);
export const NumberInputNoArrows = styledElement("input", `${styles.input} ${styles.numberInput}`, {
  type: "number",
});

export const SettingsButton = (props: ComponentProps<typeof Button>) => (
  <Button variant="primary" {...props} />
);

interface InlineResultLineProps extends ComponentProps<"p"> {
  tone: "success" | "error";
}

/** Shows the result of the control above. */
export const InlineResultLine = ({ tone, className = "", ...props }: InlineResultLineProps) =>
  tone === "error" ? (
    <ErrorText role="status" className={`${styles.result} ${className}`} {...props} />
  ) : (
    <p role="status" className={`${styles.result} ${styles.success} ${className}`} {...props} />
  );

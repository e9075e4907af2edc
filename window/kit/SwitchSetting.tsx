/*
 * Shows a labelled switch as a row of the settings, with an optional description below. The
 * generated id ties the label to the button, so a click on the words turns the switch and the
 * words become its accessible name.
 */
import { type ReactNode, useId } from "react";
import { SettingDescription, SettingLabel, SettingRow, SettingSection } from "./layout";
import { ToggleSwitch } from "./ToggleSwitch";

interface SwitchSettingProps {
  label: ReactNode;
  description?: ReactNode;
  checked: boolean;
  onChange: (next: boolean) => void;
  disabled?: boolean;
  testId?: string;
}

/**
 * `control` gathers `checked`, `onChange` and `disabled`, so a prop added to the interface goes
 * straight to `ToggleSwitch` unless it's taken out here.
 */
export function SwitchSetting({ label, description, testId, ...control }: SwitchSettingProps) {
  const id = useId();
  return (
    <SettingSection>
      <SettingRow>
        <SettingLabel>
          <label htmlFor={id}>{label}</label>
        </SettingLabel>
        <ToggleSwitch id={id} data-testid={testId} {...control} />
      </SettingRow>
      {description && <SettingDescription>{description}</SettingDescription>}
    </SettingSection>
  );
}

import type { ComponentProps } from "react";
import { useTypedText } from "./hooks/useTypedText";
import { Input } from "./layout";

interface SettingInputProps extends Omit<ComponentProps<"input">, "value" | "onChange"> {
  value: string;
  /** called on each change */
  onChange: (text: string) => void;
}

/** A text setting that is stored with each letter. The program or another window may change it too. */
export function SettingInput({ value, onChange, ...input }: SettingInputProps) {
  const { field, setTyped } = useTypedText(value);
  return (
    <Input
      {...input}
      {...field}
      onChange={(event) => {
        setTyped(event.target.value);
        onChange(event.target.value);
      }}
    />
  );
}

import type { ComponentProps } from "react";
import { useTypedText } from "./hooks/useTypedText";
import { NumberInputNoArrows } from "./layout";

interface NumberFieldProps extends Omit<ComponentProps<"input">, "value" | "onChange" | "type"> {
  value: number | undefined;
  /** called on each change; undefined if the text isn't a number */
  onChange: (value: number | undefined) => void;
}

export function NumberField({ value, onChange, ...input }: NumberFieldProps) {
  const { field, setTyped } = useTypedText(value ?? "");
  return (
    <NumberInputNoArrows
      {...input}
      {...field}
      onChange={(event) => {
        const text = event.target.value;
        setTyped(text);
        const number = Number.parseFloat(text);
        onChange(Number.isNaN(number) ? undefined : number);
      }}
      // Otherwise scrolling the page could change the number under the pointer.
      onWheel={(event) => event.currentTarget.blur()}
    />
  );
}

import { type ComponentProps, useState } from "react";
import { NumberInputNoArrows } from "./layout";

interface NumberFieldProps extends Omit<ComponentProps<"input">, "value" | "onChange" | "type"> {
  value: number | undefined;
  /** hears of each change; nothing for a text without a number */
  onChange: (value: number | undefined) => void;
}

/** Shows what is typed while it's being typed, and what became of it afterwards. */
export function NumberField({ value, onChange, ...input }: NumberFieldProps) {
  const [typed, setTyped] = useState<string>();
  return (
    <NumberInputNoArrows
      {...input}
      value={typed ?? value ?? ""}
      onChange={(event) => {
        const text = event.target.value;
        setTyped(text);
        const number = Number.parseFloat(text);
        onChange(Number.isNaN(number) ? undefined : number);
      }}
      onBlur={() => setTyped(undefined)}
      // Scrolling the page must not change a number under the pointer.
      onWheel={(event) => event.currentTarget.blur()}
    />
  );
}

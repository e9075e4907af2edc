import { type FocusEvent, useState } from "react";

/**
 * For a field whose value can also change from outside. While it has the focus it shows what the user types,
 * and afterwards the actual value.
 */
export function useTypedText(value: string | number) {
  const [typed, setTyped] = useState<string>();
  return {
    setTyped,
    field: {
      value: typed ?? value,
      onFocus: (event: FocusEvent<HTMLInputElement>) => setTyped(event.target.value),
      onBlur: () => setTyped(undefined),
    },
  };
}

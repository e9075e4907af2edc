import { type FocusEvent, useState } from "react";

/**
 * For a field whose value can change by itself. While it has the focus it belongs to the user and shows what is
 * typed there; afterwards it shows what became of that.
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

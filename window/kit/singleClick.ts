import type { MouseEvent } from "react";

/** Ignores the second click of a double click. It would hit what has taken the place of the clicked thing meanwhile. */
export const singleClick =
  (act: (event: MouseEvent<HTMLButtonElement>) => void) =>
  (event: MouseEvent<HTMLButtonElement>): void => {
    if (event.detail < 2) act(event);
  };

interface EnterKeyEvent {
  key: string;
  keyCode: number;
  /** React's events carry the browser's own */
  nativeEvent?: { isComposing: boolean };
  isComposing?: boolean;
}

/** Whether this key commits a text field, and doesn't pick a candidate of an input method. */
export const isCommitEnterKey = (event: EnterKeyEvent): boolean =>
  event.key === "Enter" &&
  !(event.nativeEvent?.isComposing ?? event.isComposing) &&
  // what browsers report while composing, and Safari for the key that ends it
  event.keyCode !== 229;

interface EnterKeyEvent {
  key: string;
  keyCode: number;
  /** set on React's events, which wrap the browser's */
  nativeEvent?: { isComposing: boolean };
  isComposing?: boolean;
}

/** Whether the key is an Enter that confirms the text, and not one that selects a suggestion of an input method. */
export const isCommitEnterKey = (event: EnterKeyEvent): boolean =>
  event.key === "Enter" &&
  !(event.nativeEvent?.isComposing ?? event.isComposing) &&
  // the code that browsers send while an input method is active, and Safari also for the key that ends it
  event.keyCode !== 229;

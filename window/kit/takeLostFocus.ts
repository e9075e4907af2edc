let isKeyboardInUse = false;

if (typeof document !== "undefined")
  for (const type of ["keydown", "pointerdown"])
    document.addEventListener(
      type,
      () => {
        isKeyboardInUse = type === "keydown";
      },
      true,
    );

/**
 * As the `ref` of a view's first control: takes the focus when the keyboard has led here, and the control
 * that had it went with the view before.
 */
export function takeLostFocus(control: HTMLElement | null | undefined): void {
  if (!control || !isKeyboardInUse) return;
  // By then a view that focuses a field of its own has done so.
  requestAnimationFrame(() => {
    const { activeElement: focused, body } = document;
    if (focused === body || focused?.checkVisibility?.({ visibilityProperty: true }) === false)
      control.focus({ preventScroll: true });
  });
}

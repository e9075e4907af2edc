/** The position at which a menu opens: the pointer, or the element if the menu key was pressed. */
export const pointerRect = ({ clientX, clientY }: { clientX: number; clientY: number }): DOMRect =>
  new DOMRect(clientX, clientY, 0, 0);

/** The position at which a menu opens. For the menu key, the browser gives that of the element. */
export const pointerRect = ({ clientX, clientY }: { clientX: number; clientY: number }): DOMRect =>
  new DOMRect(clientX, clientY, 0, 0);

/** The place of a menu that opens at the pointer. A menu opened by its key opens at the element. */
export const pointerRect = ({ clientX, clientY }: { clientX: number; clientY: number }): DOMRect =>
  new DOMRect(clientX, clientY, 0, 0);

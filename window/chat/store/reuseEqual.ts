/** Returns the old list if the new one has the same items, so that views don't redraw. */
export const reuseEqualList = <T>(held: T[] | undefined, next: T[]): T[] =>
  held?.length === next.length && next.every((item, index) => item === held[index]) ? held : next;

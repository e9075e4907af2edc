/** The held list when the new one holds the same, so that views which compare by identity stay still. */
export const reuseEqualList = <T>(held: T[] | undefined, next: T[]): T[] =>
  held?.length === next.length && next.every((item, index) => item === held[index]) ? held : next;

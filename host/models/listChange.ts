/**
 * How a list differs from an earlier one: the first `kept` items are the same, and `added` replaces all that came after
 * them.
 */
export interface ListChange<Item> {
  kept: number;
  added: Item[];
}

export function changeOf<Item>(before: Item[], now: Item[]): ListChange<Item> {
  let kept = 0;
  while (kept < now.length && isSame(before[kept], now[kept])) kept++;
  return { kept, added: now.slice(kept) };
}

export const withChange = <Item>(before: Item[], { kept, added }: ListChange<Item>): Item[] =>
  before.slice(0, kept).concat(added);

function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (!one || !other || typeof one !== "object" || typeof other !== "object") return false;
  const [keys, otherKeys] = [Object.keys(one), Object.keys(other)];
  return (
    Array.isArray(one) === Array.isArray(other) &&
    keys.length === otherKeys.length &&
    keys.every((key, at) => key === otherKeys[at] && isSame(Reflect.get(one, key), Reflect.get(other, key)))
  );
}

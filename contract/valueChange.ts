/** The difference between two values. After a small change to a long chat, only the difference is sent or stored. */
export type ValueChange =
  | { set: unknown }
  | { append: string }
  | { fields: Record<string, ValueChange>; without?: string[] }
  /** first changes items in their places, then puts `inserted` in the place of `removed` items */
  | { items?: [index: number, change: ValueChange][]; splice?: ListSplice };

/**
 * `at` is an index in the old list. It stays valid after the item changes, because those never
 * alter the list's length.
 */
interface ListSplice {
  at: number;
  removed: number;
  inserted: unknown[];
}

type Fields = Record<string, unknown>;

/** Returns undefined if both values are equal. A field that holds undefined counts as missing. */
export function changeBetween(before: unknown, after: unknown): ValueChange | undefined {
  if (isEqual(before, after)) return undefined;
  // Every text starts with the empty one, so an empty `before` is excluded and the new text is set
  // whole.
  if (typeof before === "string" && typeof after === "string" && before !== "" && after.startsWith(before))
    return { append: after.slice(before.length) };
  if (Array.isArray(before) && Array.isArray(after)) return changeBetweenLists(before, after);
  if (isPlain(before) && isPlain(after)) return changeBetweenRecords(before, after);
  // Reached by values of different kinds, and by numbers, dates, bytes and texts that didn't just
  // grow.
  return { set: after };
}

function changeBetweenRecords(before: Fields, after: Fields): ValueChange {
  const names = namesIn(after);
  const without = namesIn(before).filter((name) => !has(after, name));
  const kept = namesIn(before).filter((name) => has(after, name));
  // Applying a change puts new fields last. If the order differs, the whole record is sent.
  if (kept.some((name, index) => names[index] !== name)) return { set: after };
  const changes = names.flatMap((name) => {
    // Reading `before[name]` directly could find something inherited, such as `constructor`, and
    // take it for the old value.
    const change = changeBetween(has(before, name) ? before[name] : undefined, after[name]);
    return change ? [[name, change] as const] : [];
  });
  return { fields: Object.fromEntries(changes), ...(without.length ? { without } : {}) };
}

/**
 * Matches equal items from the end first, then compares the rest place by place. An item added in
 * front of a long list thus costs one splice instead of a change to every item.
 */
function changeBetweenLists(before: unknown[], after: unknown[]): ValueChange {
  const shorter = Math.min(before.length, after.length);
  let sameAtEnd = 0;
  while (sameAtEnd < shorter && isEqual(before.at(-1 - sameAtEnd), after.at(-1 - sameAtEnd))) sameAtEnd++;
  // From `[1, 2, 3]` to `[1, 3]`, `shorter` is 2 and one item is the same at the end, so `at` is
  // 1, `removed` is 3 - 1 - 1 = 1 and `inserted` is empty.
  const at = shorter - sameAtEnd;
  const items: [number, ValueChange][] = [];
  for (let index = 0; index < at; index++) {
    const change = changeBetween(before[index], after[index]);
    if (change) items.push([index, change]);
  }
  const removed = before.length - sameAtEnd - at;
  const inserted = after.slice(at, after.length - sameAtEnd);
  // Only the surplus of the longer list is left here, so at most one of `removed` and `inserted`
  // has anything in it.
  const splice = removed || inserted.length ? { splice: { at, removed, inserted } } : {};
  return { ...(items.length ? { items } : {}), ...splice };
}

/** Returns the changed value. It shares its unchanged parts with the old one. */
export function applyChange(value: unknown, change: ValueChange): unknown {
  if ("set" in change) return change.set;
  if ("append" in change) {
    if (typeof value === "string") return value + change.append;
  } else if ("fields" in change) {
    if (isPlain(value)) {
      // A map keeps a replaced field in its place and puts a new one last, the order that
      // `changeBetweenRecords` counts on. `Object.fromEntries` then makes even `__proto__` an
      // ordinary field.
      const fields = new Map(Object.entries(value));
      for (const name of change.without ?? []) fields.delete(name);
      for (const [name, inner] of Object.entries(change.fields))
        fields.set(name, applyChange(fields.get(name), inner));
      return Object.fromEntries(fields);
    }
  } else if (Array.isArray(value)) {
    // The copy leaves the old list intact for whoever still holds it, while unchanged items are
    // shared.
    const list = [...value];
    // Must come before the splice, since these indexes refer to the old list.
    for (const [index, inner] of change.items ?? []) list[index] = applyChange(list[index], inner);
    if (change.splice) {
      const { at, removed, inserted } = change.splice;
      return [...list.slice(0, at), ...inserted, ...list.slice(at + removed)];
    }
    return list;
  }
  // Reached when the value's kind doesn't match the change, for example text to append to a
  // number.
  throw new Error("The change doesn't fit the value.");
}

function isEqual(a: unknown, b: unknown): boolean {
  // Unlike `===`, this makes NaN equal to itself, so it doesn't show up as a change each time.
  if (Object.is(a, b)) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a)) {
    if (!Array.isArray(b) || a.length !== b.length) return false;
    for (let index = 0; index < a.length; index++) if (!isEqual(a[index], b[index])) return false;
    return true;
  }
  if (a instanceof Date) return b instanceof Date && Object.is(a.getTime(), b.getTime());
  if (a instanceof Uint8Array)
    return b instanceof Uint8Array && a.length === b.length && a.every((byte, index) => byte === b[index]);
  // Other objects, such as a `Map`, are equal only if they are the same object.
  if (!isPlain(a) || !isPlain(b)) return false;
  for (const name in a) if (!isEqual(a[name], has(b, name) ? b[name] : undefined)) return false;
  // The loop above has compared the names in `a`, so only names that `b` alone has are left.
  for (const name in b) if (b[name] !== undefined && !has(a, name)) return false;
  return true;
}

const has = (fields: Fields, name: string) => Object.hasOwn(fields, name) && fields[name] !== undefined;
const namesIn = (fields: Fields) => Object.keys(fields).filter((name) => fields[name] !== undefined);

/**
 * Accepts only objects whose fields are their whole content. Lists, dates and class instances have
 * another prototype, and rebuilding them from their fields would lose what they are.
 */
function isPlain(value: unknown): value is Fields {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

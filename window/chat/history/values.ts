import type { PresenceValue } from "./mutation";

/**
 * Compares and copies values in stored messages. A date equals its ISO text, since the window may have one and the
 * host the other. Fields called `ref` are ignored, since they exist only in the window.
 */

type RecordValue = Record<string, unknown>;

export const isRecord = (value: unknown): value is RecordValue =>
  typeof value === "object" && value !== null && !Array.isArray(value) && !(value instanceof Date);

const asText = (value: unknown): unknown =>
  value instanceof Date && !Number.isNaN(value.getTime()) ? value.toISOString() : String(value);

export function historyValuesEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (a instanceof Date || b instanceof Date) return a != null && b != null && asText(a) === asText(b);
  if (Array.isArray(a) || Array.isArray(b))
    return (
      Array.isArray(a) &&
      Array.isArray(b) &&
      a.length === b.length &&
      a.every((item, index) => historyValuesEqual(item, b[index]))
    );
  if (!isRecord(a) || !isRecord(b)) return false;
  return (
    Object.keys(a).every((key) => key === "ref" || historyValuesEqual(a[key], b[key])) &&
    Object.keys(b).every((key) => key === "ref" || b[key] === undefined || Object.hasOwn(a, key))
  );
}

export function readFieldPath(message: unknown, path: readonly string[]): PresenceValue {
  let value = message;
  for (const key of path) {
    if (!isRecord(value) || !Object.hasOwn(value, key) || value[key] === undefined) return { exists: false };
    value = value[key];
  }
  return { exists: true, value };
}

export const presencesEqual = (a: PresenceValue, b: PresenceValue): boolean =>
  a.exists && b.exists ? historyValuesEqual(a.value, b.value) : a.exists === b.exists;

/** Copies a value. An object that occurs several times is copied once, which also allows cycles. */
export function cloneHistoryValue<T>(value: T, copies = new Map<unknown, unknown>()): T {
  if (typeof value !== "object" || value === null) return value;
  const known = copies.get(value);
  if (known) return known as T;
  if (value instanceof Date) return new Date(value) as T;
  if (Array.isArray(value)) {
    const items: unknown[] = [];
    copies.set(value, items);
    for (const item of value) items.push(cloneHistoryValue(item, copies));
    return items as T;
  }
  if (!isPlain(value)) return structuredClone(value);
  const record: RecordValue = {};
  copies.set(value, record);
  for (const [key, field] of Object.entries(value)) record[key] = cloneHistoryValue(field, copies);
  return record as T;
}

function isPlain(value: object): boolean {
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

const SHARING_DEPTH = 32;

/**
 * Copies `value`, but reuses all parts of `held` that are equal, or `held` itself if nothing differs. Views then
 * redraw only what changed, and long texts aren't stored several times.
 */
export function copySharing<T>(value: T, held: unknown, depth = SHARING_DEPTH): T {
  if (Object.is(value, held)) return held as T;
  if (typeof value !== "object" || value === null) return value;
  if (depth === 0) return cloneHistoryValue(value);
  if (value instanceof Date)
    return (held instanceof Date && held.getTime() === value.getTime() ? held : new Date(value)) as T;
  if (Array.isArray(value)) {
    const old: unknown[] | undefined = Array.isArray(held) ? held : undefined;
    const items = value.map((item, index) => copySharing(item, old?.[index], depth - 1));
    const same = items.length === old?.length && items.every((item, index) => Object.is(item, old[index]));
    return (same ? old : items) as T;
  }
  if (!isPlain(value)) return structuredClone(value);
  const old: RecordValue | undefined = isRecord(held) ? held : undefined;
  const record: RecordValue = {};
  let fields = 0;
  let same = old !== undefined;
  for (const key in value) {
    fields++;
    record[key] = copySharing(value[key], old?.[key], depth - 1);
    same = same && Object.is(record[key], old?.[key]) && Object.hasOwn(old as RecordValue, key);
  }
  return (same && fields === Object.keys(old as RecordValue).length ? old : record) as T;
}

import { isRecord } from "../../contract";

/**
 * The expected form of a stored value. A field whose name ends in "?" may be missing, and "*" stands for all fields
 * that aren't named.
 */
type Shape = "string" | "number" | "boolean" | [Shape] | Fields;
export type Fields = { [field: string]: Shape };

/** Returns the record without its damaged fields. Of a list, only the damaged entries are left out. */
export function soundFields(
  record: Record<string, unknown>,
  shapes: Fields,
  onFault = () => {},
): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(record).flatMap(([name, value]) => {
      const key = [name, `${name}?`, "*"].find((key) => Object.hasOwn(shapes, key));
      if (!key || (key === `${name}?` && (value === null || value === undefined))) return [[name, value]];
      const sound = soundPart(value, shapes[key], onFault);
      return sound === undefined ? [] : [[name, sound]];
    }),
  );
}

function soundPart(value: unknown, shape: Shape, onFault: () => void): unknown {
  if (typeof shape === "string") {
    if (typeof value === shape) return value;
  } else if (Array.isArray(shape)) {
    if (Array.isArray(value))
      return value.map((entry) => soundPart(entry, shape[0], onFault)).filter((entry) => entry !== undefined);
  } else if (isRecord(value)) {
    const sound = soundFields(value, shape, onFault);
    const isThere = (key: string) => {
      const name = key.replace("?", "");
      return key === "*" || name in sound || (key !== name && value[name] === undefined);
    };
    if (Object.keys(shape).every(isThere)) return sound;
  }
  onFault();
}

/** Checks a value without copying it, so that lists of thousands of records can be checked at each start. */
export function hasShape(value: unknown, shape: Shape): boolean {
  if (typeof shape === "string") return typeof value === shape;
  if (Array.isArray(shape)) return Array.isArray(value) && value.every((entry) => hasShape(entry, shape[0]));
  if (!isRecord(value)) return false;
  for (const key in shape) {
    if (key === "*") {
      const isNamed = (name: string) => Object.hasOwn(shape, name) || Object.hasOwn(shape, `${name}?`);
      if (!Object.keys(value).every((name) => isNamed(name) || hasShape(value[name], shape[key])))
        return false;
    } else if (key.endsWith("?")) {
      const field = value[key.slice(0, -1)];
      if (field !== null && field !== undefined && !hasShape(field, shape[key])) return false;
    } else if (!hasShape(value[key], shape[key])) return false;
  }
  return true;
}

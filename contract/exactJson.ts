/**
 * JSON that restores dates, bytes and numbers like Infinity exactly. Each is written as a record whose only field is
 * "$is". Other records that have this field are wrapped in such a record too, so that they are read back unchanged.
 */
const TAG = "$is";

type Fields = Record<string, unknown>;

export const toExactJson = (value: unknown): string => JSON.stringify(tagged(value) ?? null);

export function fromExactJson(text: string): unknown {
  const value: unknown = JSON.parse(text);
  return text.includes(`"${TAG}"`) ? untagged(value) : value;
}

/** Copies only records that contain a value which JSON doesn't know. */
function tagged(value: unknown): unknown {
  if (typeof value === "number") return Number.isFinite(value) ? value : { [TAG]: ["number", `${value}`] };
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof Date) return { [TAG]: ["date", value.toJSON()] };
  if (value instanceof Uint8Array) return { [TAG]: ["bytes", [...value]] };
  let copy: Fields | undefined;
  for (const name in value) {
    const inner = (value as Fields)[name];
    const changed = tagged(inner);
    if (changed === inner) continue;
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Fields;
    put(copy, name, changed);
  }
  return Object.hasOwn(value, TAG) ? { [TAG]: ["record", copy ?? value] } : (copy ?? value);
}

/** Changes the value in place, since nothing else uses it yet. */
function untagged(value: unknown): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (!Object.hasOwn(value, TAG)) return withFieldsUntagged(value as Fields);
  const [kind, content] = (value as { [TAG]: [string, unknown] })[TAG];
  switch (kind) {
    case "date":
      return new Date((content as string | null) ?? Number.NaN);
    case "bytes":
      return new Uint8Array(content as number[]);
    case "number":
      return Number(content);
    default:
      return withFieldsUntagged(content as Fields);
  }
}

function withFieldsUntagged(fields: Fields): Fields {
  for (const name in fields) {
    const inner = fields[name];
    if (typeof inner !== "object" || inner === null) continue;
    const changed = untagged(inner);
    if (changed !== inner) put(fields, name, changed);
  }
  return fields;
}

/** Sets a field. A plain assignment to "__proto__" would replace the record's prototype. */
function put(fields: Fields, name: string, value: unknown): void {
  if (name === "__proto__")
    Object.defineProperty(fields, name, { value, enumerable: true, writable: true, configurable: true });
  else fields[name] = value;
}

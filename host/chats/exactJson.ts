/**
 * JSON that gives dates and bytes back as they were. Such a value stands as a record whose only field is
 * "$is"; a record of the user's that has this field is wrapped, so that it can't be taken for one.
 */
const TAG = "$is";

export const toExactJson = (value: unknown): string => JSON.stringify(tagged(value) ?? null);

export function fromExactJson(text: string): unknown {
  const value: unknown = JSON.parse(text);
  return text.includes(`"${TAG}"`) ? untagged(value) : value;
}

/** Copies only what holds a value that JSON doesn't know. */
function tagged(value: unknown): unknown {
  if (typeof value === "number" && !Number.isFinite(value)) return { [TAG]: ["number", String(value)] };
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof Date) return { [TAG]: ["date", value.toJSON()] };
  if (value instanceof Uint8Array)
    return { [TAG]: ["bytes", Buffer.from(value.buffer, value.byteOffset, value.length).toString("base64")] };
  const copy = mapped(value, tagged);
  return Object.hasOwn(value, TAG) ? { [TAG]: ["record", copy] } : copy;
}

function untagged(value: unknown): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (!Object.hasOwn(value, TAG)) return mapped(value, untagged);
  const [kind, content] = (value as { [TAG]: [string, unknown] })[TAG];
  switch (kind) {
    case "date":
      return new Date((content as string | null) ?? Number.NaN);
    case "bytes":
      return new Uint8Array(Buffer.from(content as string, "base64"));
    case "number":
      return Number(content);
    default:
      return mapped(content as object, untagged);
  }
}

function mapped(value: object, change: (inner: unknown) => unknown): object {
  if (Array.isArray(value)) {
    let copy: unknown[] | undefined;
    for (let index = 0; index < value.length; index++) {
      const inner = change(value[index]);
      if (inner === value[index]) continue;
      copy ??= [...value];
      copy[index] = inner;
    }
    return copy ?? value;
  }
  let copy: Map<string, unknown> | undefined;
  for (const [name, inner] of Object.entries(value)) {
    const changed = change(inner);
    if (changed === inner) continue;
    copy ??= new Map(Object.entries(value));
    copy.set(name, changed);
  }
  return copy ? Object.fromEntries(copy) : value;
}

import { wireId } from "./wireId";

/** A tool's name in the letters and length that every provider takes. */
export const wireToolName = (name: string): string =>
  /^[a-zA-Z_][a-zA-Z0-9_-]{0,63}$/.test(name)
    ? name
    : `${`_${name}`.replace(/[^a-zA-Z0-9_-]+/g, "_").slice(0, 54)}_${wireId(name)}`;

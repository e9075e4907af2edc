import { wireId } from "./wireId";

/** A tool's name with only the characters and the length that every provider accepts. */
export const wireToolName = (name: string): string =>
  /^[a-zA-Z_][a-zA-Z0-9_-]{0,63}$/.test(name)
    ? name
    : `${`_${name}`.replace(/[^a-zA-Z0-9_-]+/g, "_").slice(0, 54)}_${wireId(name)}`;

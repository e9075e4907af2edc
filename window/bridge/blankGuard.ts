/** Throws for a blank path or name, before anything is sent to the host. */
export function requireNonBlank(value: unknown): string {
  if (typeof value !== "string" || value.trim() === "") throw new Error("Invalid empty string input");
  return value;
}

// biome-ignore lint/suspicious/noExplicitAny: stands for any function
type AnyFunction = (...args: any[]) => any;

/** Adds this check to the arguments at the given positions, by default to the first. */
export function guarded<F extends AnyFunction>(call: F, ...places: number[]): F {
  const guardedPlaces = places.length ? places : [0];
  return ((...args: unknown[]) => {
    for (const place of guardedPlaces) requireNonBlank(args[place]);
    return call(...args);
  }) as F;
}

/** A path or name that is blank is refused before anything is sent. */
export function requireNonBlank(value: unknown): string {
  if (typeof value !== "string" || value.trim() === "") throw new Error("Invalid empty string input");
  return value;
}

// biome-ignore lint/suspicious/noExplicitAny: stands for any function
type AnyFunction = (...args: any[]) => any;

/** Guards the arguments at the given places; the first one when none is named. */
export function guarded<F extends AnyFunction>(call: F, ...places: number[]): F {
  const guardedPlaces = places.length ? places : [0];
  return ((...args: unknown[]) => {
    for (const place of guardedPlaces) requireNonBlank(args[place]);
    return call(...args);
  }) as F;
}

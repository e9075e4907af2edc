import { createRequire } from "node:module";

/**
 * The libraries that `library` can load. A static import would load them at every start of the program, and the code
 * that uses them can't wait for an asynchronous import.
 */
interface Libraries {
  croner: typeof import("croner");
  "cross-spawn": {
    /** returns how to run a script such as npx.cmd on Windows, with safely quoted arguments */
    _parse(file: string, args: readonly string[]): { command: string; args: string[]; options: object };
  };
  ignore: typeof import("ignore");
  "jsonc-parser": typeof import("jsonc-parser");
  picomatch: typeof import("picomatch");
  "semver/functions/valid.js": typeof import("semver/functions/valid.js");
}

export const library: <Name extends keyof Libraries>(name: Name) => Libraries[Name] = createRequire(
  import.meta.url,
);

/*
 * Picks the language description for a path by its extension, from one table built out of each
 * language's own list.
 */
import { c } from "./c";
import { csharp } from "./csharp";
import { go } from "./go";
import { java } from "./java";
import type { Language } from "./language";
import { php } from "./php";
import { python } from "./python";
import { ruby } from "./ruby";
import { rust } from "./rust";
import { tsx, typescript } from "./typescript";

const BY_EXTENSION = new Map(
  [typescript, tsx, python, go, rust, java, csharp, c, ruby, php].flatMap((language) =>
    language.extensions.map((extension) => [extension, language]),
  ),
);

/**
 * `a/B.TSX` is looked up as `tsx`; an unknown extension gives undefined.
 */
export const languageOf = (path: string): Language | undefined =>
  BY_EXTENSION.get(path.slice(path.lastIndexOf(".") + 1).toLowerCase());

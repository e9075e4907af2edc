/*
 * Writes the design tokens as CSS variables on `:root`. Importing the module is enough: it builds
 * the text once and appends it to the head in a style element.
 */
import { designTokens } from "./designTokens";

type Tokens = { readonly [name: string]: string | number | Tokens };

/**
 * A nested group passes on only its own name, so `transitions.ttpDelay.sm` becomes
 * `--vantre-ttpDelay-sm: 100;`. Two inner groups of the same name would therefore overwrite each
 * other's variables.
 */
const variables = (group: string, tokens: Tokens): string[] =>
  Object.entries(tokens).flatMap(([name, value]) =>
    typeof value === "object" ? variables(name, value) : [`--vantre-${group}-${name}: ${value};`],
  );

/** The design tokens as CSS variables, named by their innermost group: `--vantre-spacing-sm`, `--vantre-radius-md`. */
const designTokensCss = `:root {\n${Object.entries(designTokens)
  .flatMap(([group, tokens]) => variables(group, tokens))
  .join("\n")}\n}`;

// Without a document, for example in plain Node, the import adds nothing instead of failing.
if (typeof document !== "undefined") {
  const style = document.createElement("style");
  style.textContent = designTokensCss;
  document.head.append(style);
}

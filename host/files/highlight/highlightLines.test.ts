/*
 * Checks that colouring changes neither the text nor the number of lines, that each language asked
 * for gets tokens, and that unusable names give plain, escaped text.
 */
import { expect, it } from "vitest";
import { highlightLines } from "./highlightLines";

/**
 * `&amp;` is turned back last. Otherwise `&amp;lt;` would become `<` instead of `&lt;`.
 */
const textOf = (html: string) =>
  html
    .replace(/<[^>]*>/g, "")
    .replaceAll("&lt;", "<")
    .replaceAll("&gt;", ">")
    .replaceAll("&amp;", "&");

it("colours each line by itself, also where a comment goes on", () => {
  const lines = ["/* a <b>", " & c */ let x = 1;", ""];
  const html = highlightLines(lines, "tsx");
  expect(html.map(textOf)).toEqual(lines);
  expect(html[0]).toMatch(/^<span class="token comment">.*<\/span>$/);
  expect(html[1]).toMatch(/^<span class="token comment"> &amp; c \*\/<\/span>.*token keyword/);
});

it("knows every language that the window asks for", () => {
  const languages =
    "javascript coffeescript jsx typescript tsx python ruby java c cpp csharp objectivec go rust php swift kotlin perl dart lua vbnet nasm julia elixir clojure groovy html css scss aspnet less bash batch powershell sql r ini docker json yaml toml markdown rest csv pascal scala haskell";
  const sample = ['// "a" <b>&', "# x = 1, 'y'", "if (true) { return 2; }", "**x**"];
  for (const language of languages.split(" ")) {
    const html = highlightLines(sample, language);
    // The language is part of both values, so that a failure shows which one it was.
    expect([language, html.map(textOf)]).toEqual([language, sample]);
    expect([language, html.join("").includes("token")]).toEqual([language, true]);
  }
});

// `__proto__` and `../x` don't match the pattern for names to load. `extend` is found in
// `Prism.languages`, but is a function and not a grammar.
it.each(["nonsense", "__proto__", "extend", "../x", ""])("leaves %j plain and escaped", (language) => {
  expect(highlightLines(["<script>&"], language)).toEqual(["&lt;script&gt;&amp;"]);
});

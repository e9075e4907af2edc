import { isLoopbackHost } from "../../../contract";

/** Common endings of host names. Addresses with these count as web addresses even without "https://". */
const ENDINGS = new Set(
  (
    "com org net edu gov mil int info biz name pro dev app cloud tech online site store shop blog wiki page " +
    "space world news live studio design software systems tools digital agency group media team network email " +
    "local localhost lan internal test example"
  ).split(" "),
);
/** All endings of two letters count as countries, except these: they are far more often file extensions. */
const FILE_ENDINGS = new Set(
  "as bz cc cr cs db el ex fs gd go gz hs jl js kt mk ml mm md pl pm ps py rb rs sh so st tf ts ui vb xz".split(
    " ",
  ),
);

/** Whether a link leads to the web. File names such as "README.md" can look like host names. */
export function looksLikeWebAddress(text: string): boolean {
  if (/^(?:https?:)?\/\//i.test(text) || /^www\./i.test(text)) return true;
  const host = /^(?:\[[\da-f:]+\]|[^/?#:]+)/i.exec(text)?.[0].toLowerCase() ?? text;
  if (isLoopbackHost(text) || isLoopbackHost(host) || /^\d+(?:\.\d+){3}$/.test(host)) return true;
  // After a colon, four or five digits are a port; a shorter number is the line of a file.
  if (/^[^/?#:]+:\d{4,5}(?:[/?#]|$)/.test(text) && !host.includes(".")) return true;
  const ending = /\.([a-z]{2,})$/.exec(host)?.[1] ?? "";
  return ENDINGS.has(ending) || (ending.length === 2 && !FILE_ENDINGS.has(ending));
}

/*
 * Draws a small icon for a file, chosen by the extension of its name: coloured letters as SVG text
 * where the table has a mark, or else a picture or plain file icon. The table is unpacked into a
 * map once, when the module loads, so a render needs only a lookup.
 */
import { FileIcon, ImageIcon } from "./icons";

/** The letters and colours that stand for types of files, with the file extensions. */
const MARKS: readonly [colour: string, marks: string][] = [
  ["sourceBadge-mcp", "TS:ts,mts,cts,tsx C:c,h C+:cpp,cc,hpp C#:cs Go:go Py:py,pyi {}:css,scss,less,sass"],
  ["archiveColors-accent", "JS:js,mjs,cjs,jsx {}:json,jsonc $:sh,bash,zsh,fish,ps1,bat,cmd"],
  ["sourceBadge-claude", "<>:html,htm,xhtml,xml,svelte,astro Rs:rs Jv:java Rb:rb Sw:swift"],
  ["sourceBadge-copilot", "Ph:php Kt:kt,kts Sc:scala =:yaml,yml,toml,ini,env,lock"],
  ["sourceBadge-skill", "V:vue Q:sql,graphql,gql,prisma ,:csv,tsv"],
  ["unifiedUi-secondaryText", "M:md,mdx,markdown ¶:txt,rst,log"],
];

const markByExtension = new Map(
  MARKS.flatMap(([colour, marks]) =>
    marks.split(" ").flatMap((entry) => {
      // The letters are cut off at the colon before the extensions are split at commas, because a
      // mark can itself be a comma: `,:csv,tsv` gives the letters `,` for csv and tsv. A space
      // can't be part of a mark, since it separates the entries.
      const colon = entry.lastIndexOf(":");
      const mark = { colour: `var(--vantre-${colour})`, letters: entry.slice(0, colon) };
      return entry
        .slice(colon + 1)
        .split(",")
        .map((extension) => [extension, mark] as const);
    }),
  ),
);

const IMAGES = /\.(?:png|jpe?g|gif|webp|svg|bmp|ico|avif)$/i;

interface FileTypeIconProps {
  /** a file's name or path */
  name: string;
  /** width and height in px */
  size?: number;
}

export function FileTypeIcon({ name, size = 14 }: FileTypeIconProps) {
  // `src/App.TSX` gives `tsx`. Without a dot, -1 + 1 is 0 and the whole name is looked up, so
  // `Makefile` finds no mark and gets the plain icon.
  const mark = markByExtension.get(name.slice(name.lastIndexOf(".") + 1).toLowerCase());
  if (!mark) return IMAGES.test(name) ? <ImageIcon size={size} /> : <FileIcon size={size} />;
  return (
    <svg width={size} height={size} viewBox="0 0 14 14" aria-hidden="true" style={{ flex: "none" }}>
      <text
        x="7"
        y="10.5"
        textAnchor="middle"
        fill={mark.colour}
        fontSize={mark.letters.length > 1 ? 9.5 : 11}
        fontWeight="700"
        fontFamily="var(--vantre-typography-fontFamilyMonospace)"
        letterSpacing="-0.5"
      >
        {mark.letters}
      </text>
    </svg>
  );
}

interface Docs {
  docsDirPath?: string;
  docsIndexContent?: string;
  featureFlags: object;
}

/** Matches the mark of a line that needs a feature. It's at the line's end or in a table row's last cell. */
const REQUIREMENT = /\s*(\|?)\s*<!-- requires:(\w+) -->\s*(\|?)\s*$/;

/** Lists the topics of Vantre's documentation, without those about features that are turned off. */
export function buildDocsIndexSection({ docsDirPath, docsIndexContent, featureFlags }: Docs): string {
  if (!docsDirPath || !docsIndexContent) return "";
  const flags = featureFlags as Record<string, unknown>;
  const lines = docsIndexContent.split("\n").flatMap((line) => {
    const [marker, before, flag, after] = REQUIREMENT.exec(line) ?? [];
    if (marker === undefined) return line;
    if (!flags[flag]) return [];
    return line.slice(0, -marker.length) + (before && after ? " |" : "");
  });
  return [
    `The folder ${docsDirPath} is Vantre's documentation folder. What follows below is only its index — each row names a topic and the file that documents it, not the documentation itself. When you need the details for one of these topics, go to that folder, find the exact file named for it in the index, and read that file before acting.`,
    "",
    lines.join("\n").trimEnd(),
  ].join("\n");
}

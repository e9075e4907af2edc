/** Matches lines that define no column. Only upper case counts, since columns can be called `checked` or `key`. */
const NO_COLUMN =
  /^(CONSTRAINT|PRIMARY|FOREIGN|INDEX|UNIQUE|CHECK|CREATE|KEY|FULLTEXT|SPATIAL|EXCLUDE|PERIOD)\b/;
const NAME = /^(?:"((?:[^"]|"")+)"|`((?:[^`]|``)+)`|(\w+))/;

/** The columns of a CREATE TABLE statement that has one column on each line. */
export function parseCreateTableColumns(text = ""): string[] {
  const start = text.indexOf("(");
  const lines = text
    .slice(start + 1, text.lastIndexOf(")"))
    .split(/\r?\n/)
    .map((line) => line.trim());
  if (start < 0 || text.lastIndexOf(")") < start) return [];
  const end = lines.findIndex((line) => line.startsWith(")"));
  return lines
    .slice(0, end < 0 ? undefined : end)
    .filter((line) => !NO_COLUMN.test(line))
    .flatMap((line) => {
      const [, quoted, backquoted, bare] = NAME.exec(line) ?? [];
      return quoted?.replaceAll('""', '"') ?? backquoted?.replaceAll("``", "`") ?? bare ?? [];
    });
}

import { type DocumentText, MOST_CHARACTERS } from "./document";
import { countPictures, type OfficeFile, openOfficeFile, readRelations, readXml } from "./officeFile";

const WORKBOOK = "xl/workbook.xml";
const MOST_CELLS = 500_000;

/**
 * Reads a workbook's cells as text, with a line for each row. Row numbers and formulas are included, since a model
 * needs them to change the workbook.
 */
export function readXlsx(bytes: Uint8Array): DocumentText {
  const file = openOfficeFile(bytes);
  const targets = readRelations(file, WORKBOOK);
  const texts = readSharedTexts(file);
  // A script that writes a workbook usually doesn't calculate its formulas. It sets the flag `fullCalcOnLoad`, so that
  // a spreadsheet program calculates them later. Until then, the workbook holds no valid results.
  const isUncalculated = /<(\w+:)?calcPr\b[^>]*\bfullCalcOnLoad="(1|true)"/.test(file.part(WORKBOOK));
  const dateIn = readDates(file);
  const sheets: string[] = [];
  const left = { cells: MOST_CELLS, characters: MOST_CHARACTERS };
  readXml(file.part(WORKBOOK), {
    open: (name, attributes) => {
      if (name !== "sheet" || isUsedUp(left)) return;
      const part = targets.get(attributes["r:id"] ?? "") ?? "";
      const notes = readNotes(file, part);
      left.characters -= notes.join("\n").length;
      const rows = readSheet(file.part(part), { texts, dateIn, isUncalculated }, left);
      sheets.push([`[Sheet ${attributes.name}]`, ...notes, ...rows].join("\n"));
    },
  });
  const warnings = left.cells <= 0 ? [`Only the first ${MOST_CELLS} cells were read.`] : [];
  return { text: sheets.join("\n\n"), warnings: [...warnings, ...countPictures(file)] };
}

/** How much may still be read from the workbook. */
interface Left {
  cells: number;
  characters: number;
}
/** Returns a cell's number as a date, or undefined if the cell's style isn't for dates. */
type DateIn = (style: string | undefined, days: number) => string | undefined;

const isUsedUp = ({ cells, characters }: Left) => cells <= 0 || characters <= 0;

interface Cell {
  column: number;
  type?: string;
  style?: string;
}

interface Workbook {
  texts: string[];
  dateIn: DateIn;
  isUncalculated: boolean;
}

function readSheet(xml: string, workbook: Workbook, left: Left): string[] {
  const rows: string[] = [];
  let row: string[] = [];
  let number = 0;
  let cell: Cell | undefined;
  let value = "";
  let formula: string | undefined;
  let isValue = false;
  let isFormula = false;
  readXml(xml, {
    open: (name, { r, t, s }) => {
      if (name === "row") {
        row = [];
        number = Number(r ?? number + 1);
      } else if (name === "c") {
        cell = { column: r ? columnOf(r) : row.length, type: t, style: s };
        value = "";
        formula = undefined;
      } else if (name === "v" || name === "t") isValue = true;
      else if (name === "f") {
        isFormula = true;
        formula = "";
      }
    },
    close: (name) => {
      if (name === "v" || name === "t") isValue = false;
      else if (name === "f") isFormula = false;
      else if (name === "c" && cell && (value || formula !== undefined) && !isUsedUp(left)) {
        const result = value && !(workbook.isUncalculated && formula) ? show(value, cell, workbook) : "";
        // If a formula was copied down a column, the file stores it only in the first cell. For the other cells, this
        // writes "=…".
        const written = formula === undefined ? "" : `=${formula || "…"}`;
        const text = [written, result].filter(Boolean).join(" → ");
        left.cells--;
        left.characters -= text.length + Math.max(1, cell.column - row.length);
        while (row.length < cell.column) row.push("");
        row[cell.column] = text;
      } else if (name === "row" && row.length > 0) rows.push(`${number}: ${row.join("\t")}`);
    },
    text: (text) => {
      if (isValue) value += text;
      if (isFormula) formula = (formula ?? "") + text;
    },
  });
  return rows;
}

/** Returns the notes and comments on a sheet's cells. The text of a note usually begins with its author's name. */
function readNotes(file: OfficeFile, sheet: string): string[] {
  const part = [...readRelations(file, sheet).values()].find((name) => /\/comments?\d*\.xml$/.test(name));
  const notes: string[] = [];
  let note = "";
  let isText = false;
  readXml(file.part(part ?? ""), {
    open: (name, { ref }) => {
      if (name === "comment") note = `[Note on ${ref}: `;
      else if (name === "t") isText = true;
    },
    close: (name) => {
      if (name === "t") isText = false;
      else if (name === "comment") notes.push(`${note.replace(/\s+/g, " ")}]`);
    },
    text: (text) => {
      if (isText) note += text;
    },
  });
  return notes;
}

function show(value: string, { type, style }: Cell, { texts, dateIn }: Workbook): string {
  if (type === "s") return texts[Number(value)] ?? "";
  if (type === "b") return value === "1" ? "TRUE" : "FALSE";
  const isNumber = type === undefined || type === "n";
  // A stored number can have 17 digits, such as 64.900000000000006. Spreadsheet programs show only 15 of them.
  const number = isNumber && /^-?[\d.]{17,}$/.test(value) && String(Number(Number(value).toPrecision(15)));
  return ((isNumber && dateIn(style, Number(value))) || number || value).replace(/[\t\n]+/g, " ");
}

/** "BC12" is column 54, counted from 0. */
const columnOf = (reference: string) =>
  [...(reference.match(/^[A-Z]{1,3}/)?.[0] ?? "A")].reduce(
    (sum, letter) => sum * 26 + letter.charCodeAt(0) - 64,
    0,
  ) - 1;

/** Workbooks store a date as the number of days since the end of 1899. Some workbooks from a Mac count from 1904. */
function dateOf(days: number, isFrom1904: boolean): string {
  const date = new Date(Math.round((days - (isFrom1904 ? 24_107 : 25_569)) * 86_400) * 1000);
  if (Number.isNaN(date.getTime())) return String(days);
  const [day, time] = date.toISOString().slice(0, 19).split("T") as [string, string];
  if (days < 1) return time;
  return time === "00:00:00" ? day : `${day} ${time}`;
}

function readSharedTexts(file: OfficeFile): string[] {
  const texts: string[] = [];
  let isText = false;
  let isReading = true;
  readXml(file.part("xl/sharedStrings.xml"), {
    open: (name) => {
      if (name === "si") texts.push("");
      // A text can contain its pronunciation (`rPh`), which is left out.
      else if (name === "rPh") isReading = false;
      else if (name === "t") isText = isReading;
    },
    close: (name) => {
      if (name === "t") isText = false;
      else if (name === "rPh") isReading = true;
    },
    text: (text) => {
      if (isText) texts[texts.length - 1] += text;
    },
  });
  return texts.map((text) => text.replace(/[\t\r\n]+/g, " "));
}

/**
 * Finds out which cell styles are for dates. A date is stored as a plain number, so only the style of its cell tells
 * that it's a date.
 */
function readDates(file: OfficeFile): DateIn {
  const dateFormats = new Set(["14", "15", "16", "17", "18", "19", "20", "21", "22", "45", "46", "47"]);
  const styles: boolean[] = [];
  let isCellStyle = false;
  readXml(file.part("xl/styles.xml"), {
    open: (name, { numFmtId, formatCode }) => {
      if (name === "numFmt" && /[ymdhs]/i.test(formatCode.replace(/"[^"]*"|\[[^\]]*\]|\\./g, "")))
        dateFormats.add(numFmtId);
      else if (name === "cellXfs") isCellStyle = true;
      else if (name === "xf" && isCellStyle) styles.push(dateFormats.has(numFmtId));
    },
    close: (name) => {
      if (name === "cellXfs") isCellStyle = false;
    },
  });
  const isFrom1904 = /<(\w+:)?workbookPr\b[^>]*\bdate1904="(1|true)"/.test(file.part(WORKBOOK));
  return (style, days) => (styles[Number(style ?? 0)] ? dateOf(days, isFrom1904) : undefined);
}

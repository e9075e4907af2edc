/** The brackets around the labels of a flowchart's nodes, longer ones first. */
const SHAPES = [
  ["(((", ")))"],
  ["((", "))"],
  ["([", "])"],
  ["[[", "]]"],
  ["[(", ")]"],
  ["[/", "/]"],
  ["[/", "\\]"],
  ["[\\", "\\]"],
  ["[\\", "/]"],
  ["{{", "}}"],
  ["(", ")"],
  ["[", "]"],
  ["{", "}"],
];
const CLOSING: Record<string, string> = { "(": ")", "[": "]", "{": "}" };
/** Lines whose brackets contain no labels. */
const NO_NODES = /^\s*(?:%%|(?:style|classDef|linkStyle|click|accTitle|accDescr)\b)/;
/** The line that begins a flowchart. Settings may stand above it. */
const HEADER = /^[ \t]*(?:flowchart|graph)(?:[ \t]+(?:TB|TD|BT|RL|LR)\b|[ \t]*;?$)/m;

/**
 * Quotes labels that contain brackets or other special characters, since models forget that: "A[Start (now)]"
 * becomes 'A["Start (now)"]'. Only flowcharts write labels this way; other diagrams stay as they are.
 */
export function quoteDiagramLabels(text: string): string {
  const start = HEADER.exec(text)?.index;
  if (start === undefined) return text;
  const lines = text.slice(start).split("\n");
  return (
    text.slice(0, start) + lines.map((line) => (NO_NODES.test(line) ? line : quoteLine(line))).join("\n")
  );
}

function quoteLine(line: string): string {
  let quoted = "";
  let position = 0;
  while (position < line.length) {
    const rest = line.slice(position);
    // Skips the text on arrows, which belongs to no node, and text that is quoted already.
    const [taken] = /^(?:"[^"]*"|\|[^|]*\||\w+|.)/.exec(rest) ?? [rest];
    quoted += taken;
    position += taken.length;
    if (!/^\w/.test(taken) || !(line[position] in CLOSING)) continue;
    const end = endOfBrackets(line, position);
    if (end === undefined) continue;
    quoted += quoteNode(line.slice(position, end));
    position = end;
  }
  return quoted;
}

/** The position after the bracket that closes the one at `start`, or nothing if it's never closed. */
function endOfBrackets(line: string, start: number): number | undefined {
  const open = line[start];
  let depth = 0;
  let isQuoted = false;
  for (let position = start; position < line.length; position++) {
    const sign = line[position];
    if (sign === '"') isQuoted = !isQuoted;
    if (isQuoted) continue;
    if (sign === open) depth++;
    if (sign === CLOSING[open] && --depth === 0) return position + 1;
  }
  return undefined;
}

function quoteNode(node: string): string {
  for (const [open, close] of SHAPES) {
    const label = node.slice(open.length, -close.length);
    if (!node.startsWith(open) || !node.endsWith(close) || !isBalanced(label)) continue;
    const isPlain = !/[()[\]{},:"]/.test(label) || /^\s*"[^"]*"\s*$/.test(label);
    return isPlain ? node : `${open}"${label.replaceAll('"', "#quot;")}"${close}`;
  }
  return node;
}

/** Whether all brackets of the label close within it: true for "(a) or (b)", false for "a) or (b". */
function isBalanced(label: string): boolean {
  const open: string[] = [];
  for (const sign of label) {
    if (sign in CLOSING) open.push(CLOSING[sign]);
    else if (/[)\]}]/.test(sign) && open.pop() !== sign) return false;
  }
  return open.length === 0;
}

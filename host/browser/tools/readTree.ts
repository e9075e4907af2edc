import type { Protocol } from "devtools-protocol";
import type { Session } from "../../chromium/protocol";
import type { WebPage } from "../pages/webPage";
import { type PageElement, References } from "./references";

type Node = Protocol.Accessibility.AXNode;

const words = (text: string) => new Set(text.split(" "));
const CONTROLS = words(
  "button link textbox searchbox checkbox radio switch combobox listbox slider spinbutton tab menuitem menuitemcheckbox menuitemradio option treeitem Date DateTime InputTime ColorWell DisclosureTriangle",
);
/** Elements that say nothing beside what their children say. */
const WRAPPERS = words(
  "generic none RootWebArea paragraph LabelText MenuListPopup strong emphasis code rowgroup",
);
const NOISE = words("InlineTextBox LineBreak ListMarker");
const FIELDS = words("textbox searchbox Date DateTime InputTime");
const STATES = words("checked pressed expanded selected disabled required invalid focused");
const LONGEST_TEXT = 500;

export interface PageTree {
  lines: string[];
  /** by reference */
  controls: Map<string, PageElement>;
}

/** The page as a screen reader gets it, frames included: a line for each thing, indented by depth. */
export async function readTree(page: WebPage): Promise<PageTree> {
  const references = References.of(page);
  const tree: PageTree = { lines: [], controls: new Map() };

  async function readFrame(
    session: Session,
    frameId: string | undefined,
    depth: number,
    frame?: PageElement,
  ) {
    const { nodes } = await session.send("Accessibility.getFullAXTree", { frameId });
    const byId = new Map(nodes.map((node) => [node.nodeId, node]));

    async function visit(node: Node | undefined, depth: number, parent?: { role: string; name: string }) {
      const role = String(node?.role?.value ?? "none");
      if (!node || NOISE.has(role)) return;
      const name = String(node.name?.value ?? "").trim();
      if (role === "StaticText") {
        if (name && !node.ignored && !parent?.name.includes(name)) write(depth, quote(name));
        return;
      }
      const isControl = isOperable(node, role) && !(role === "option" && parent?.role === "combobox");
      const isShown = !node.ignored && (isControl || !WRAPPERS.has(role));
      const label = name ? `${role} ${quote(name)}` : role;
      const element = { session, backendNodeId: node.backendDOMNodeId ?? 0, frame, label };
      if (isShown) {
        const reference = isControl && references.name(element);
        if (reference) tree.controls.set(reference, element);
        write(depth, [label, ...factsOf(node), reference && `[${reference}]`].filter(Boolean).join(" "));
        if (FIELDS.has(role)) return;
        if (role === "Iframe") return readInner(element, depth + 1);
      }
      for (const id of node.childIds ?? [])
        await visit(byId.get(id), isShown ? depth + 1 : depth, isShown ? { role, name } : parent);
    }
    await visit(nodes[0], depth);
  }

  async function readInner(element: PageElement, depth: number): Promise<void> {
    const { session, backendNodeId, frame } = element;
    try {
      const { frameId } = (await session.send("DOM.describeNode", { backendNodeId })).node;
      const own = page.frames.get(frameId ?? "");
      if (own) await readFrame(own, undefined, depth, element);
      else if (frameId) await readFrame(session, frameId, depth, frame);
    } catch {
      write(depth, "(can't be read)");
    }
  }

  const write = (depth: number, text: string) => tree.lines.push("  ".repeat(depth) + text);
  await readFrame(page.session, undefined, 0);
  return tree;
}

const quote = (text: string): string =>
  JSON.stringify(text.length > LONGEST_TEXT ? `${text.slice(0, LONGEST_TEXT)}…` : text);

const propertyOf = (node: Node, wanted: string): unknown =>
  node.properties?.find(({ name }) => name === wanted)?.value.value;

const isOperable = (node: Node, role: string): boolean =>
  CONTROLS.has(role) ||
  (propertyOf(node, "focusable") === true && role !== "RootWebArea" && role !== "Iframe");

function factsOf(node: Node): string[] {
  const states = (node.properties ?? [])
    .filter(({ name, value }) => STATES.has(name) && String(value.value) !== "false")
    .map(({ name, value }) => (value.value === "mixed" ? `(partly ${name})` : `(${name})`));
  const value = String(node.value?.value ?? "");
  const url = node.role?.value === "link" && propertyOf(node, "url");
  return [value && `= ${quote(value)}`, ...states, url ? `→ ${String(url).slice(0, 200)}` : ""];
}

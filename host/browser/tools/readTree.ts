import type { Protocol } from "devtools-protocol";
import type { Session } from "../../chromium/protocol";
import type { WebPage } from "../pages/webPage";
import { findReactions, type Reactions } from "./findReactions";
import { type PageElement, References } from "./references";

type Node = Protocol.Accessibility.AXNode;

const words = (text: string) => new Set(text.split(" "));
const CONTROLS = words(
  "button link textbox searchbox checkbox radio switch combobox listbox slider spinbutton tab menuitem menuitemcheckbox menuitemradio option treeitem Date DateTime InputTime ColorWell DisclosureTriangle",
);
/** Elements that add nothing to what their children say. */
const WRAPPERS = words(
  "generic none RootWebArea paragraph LabelText MenuListPopup strong emphasis code rowgroup",
);
const NOISE = words("InlineTextBox LineBreak ListMarker");
const FIELDS = words("textbox searchbox Date DateTime InputTime");
const STATES = words("checked pressed expanded selected disabled required invalid focused");
/** Cells and list items. They count as controls when the element around them listens for clicks. */
const PARTS = words("cell gridcell LayoutTableCell listitem");
/** Rows get no name of their own, since their cells say the same. */
const ROWS = words("row LayoutTableRow");
const LONGEST_TEXT = 500;
const LONGEST_LABEL = 100;
/** The characters that icon fonts draw as icons. In a text they mean nothing. */
const ICONS = /\p{Co}/gu;

export interface PageTree {
  lines: string[];
  /** maps each reference in `lines`, such as "e12", to its control */
  controls: Map<string, PageElement>;
}

/**
 * Describes the page to an agent, as a screen reader does for blind people. Each element or text is one line, such as
 * `button "Save" [e12]`. It's indented by its depth.
 */
export async function readTree(page: WebPage): Promise<PageTree> {
  const references = References.of(page);
  const tree: PageTree = { lines: [], controls: new Map() };
  const reactionsOf = new Map<Session, Promise<Reactions>>();
  const hashless = (url: string) => url.replace(/#.*$/s, "");
  const here = `${hashless(page.navigation.url)}#`;

  async function readFrame(
    session: Session,
    frameId: string | undefined,
    depth: number,
    frame?: PageElement,
  ) {
    const reading = reactionsOf.get(session) ?? findReactions(session);
    reactionsOf.set(session, reading);
    const [{ nodes }, reactions] = await Promise.all([
      session.send("Accessibility.getFullAXTree", { frameId }),
      reading,
    ]);
    const byId = new Map(nodes.map((node) => [node.nodeId, node]));
    const known = new Set(nodes.map(({ backendDOMNodeId }) => backendDOMNodeId));
    const partsOf = ({ childIds = [] }: Node) => childIds.flatMap((id) => byId.get(id) ?? []);
    const reacts = ({ backendDOMNodeId: id = 0 }: Node) =>
      reactions.clicks.has(id) || reactions.drags.has(id) || reactions.drops.has(id);
    const holdsOperable = (node: Node): boolean =>
      partsOf(node).some((part) => reacts(part) || isOperable(part, roleOf(part)) || holdsOperable(part));
    /** the text of an element, without that of the controls inside it */
    const textIn = (node: Node): string =>
      partsOf(node)
        .filter((part) => !reacts(part) && !isOperable(part, roleOf(part)))
        .map((part) => (roleOf(part) === "StaticText" ? textOf(part.name) : textIn(part)))
        .join(" ");
    const holdsText = (node: Node) =>
      partsOf(node).some((part) => roleOf(part) === "StaticText" && textOf(part.name) !== "");
    /** Whether screen readers skip the element, although the user can click it or drop something on it. */
    const isPassedOver = ({ backendDOMNodeId: id = 0, ignored, ignoredReasons = [] }: Node) =>
      ignored === true &&
      (reactions.clicks.has(id) || (reactions.drags.size > 0 && reactions.drops.has(id))) &&
      ignoredReasons.every(({ name }) => name === "uninteresting");

    async function visit(
      node: Node | undefined,
      depth: number,
      parent?: { role: string; name: string; isClicked: boolean },
    ) {
      if (!node || NOISE.has(roleOf(node))) return;
      const role = roleOf(node);
      if (role === "StaticText") {
        const text = textOf(node.name);
        if (!text || node.ignored) return;
        // If a clickable element is a part of a line of text, the accessibility tree may only contain its text.
        const hand = reactions.handAround.get(node.backendDOMNodeId ?? 0);
        if (hand !== undefined && !known.has(hand) && !parent?.isClicked) {
          const element = { session, backendNodeId: hand, frame, label: `clickable ${quote(text)}` };
          const reference = references.name(element);
          tree.controls.set(reference, element);
          const facts = [element.label, reactions.drags.has(hand) && "(draggable)", `[${reference}]`];
          write(depth, facts.filter(Boolean).join(" "));
        } else if (!parent?.name.includes(text)) write(depth, quote(text));
        return;
      }
      const id = node.backendDOMNodeId ?? 0;
      const isClicked = reactions.clicks.has(id);
      const hearsClicks = isClicked || (parent?.isClicked === true && ROWS.has(role));
      const isMovable = reactions.drags.has(id) || reactions.drops.has(id);
      const isControl =
        (isOperable(node, role) && !(role === "option" && parent?.role === "combobox")) ||
        (role !== "RootWebArea" &&
          (isMovable ||
            // If anything on the page can be dragged, the agent may want to drop it on any element. So all elements
            // then count as controls. Only `WRAPPERS` don't, unless they are plain ("generic") elements with a text.
            (reactions.drags.size > 0 && (!WRAPPERS.has(role) || (role === "generic" && holdsText(node)))) ||
            (isClicked && !holdsOperable(node)) ||
            (parent?.isClicked && PARTS.has(role))));
      const isShown = (!node.ignored || isPassedOver(node)) && (isControl || !WRAPPERS.has(role));
      const isPlain = isControl && WRAPPERS.has(role);
      const isNamedByText = isPlain || (isControl && (role === "listitem" || reactions.drags.has(id)));
      const name = ROWS.has(role)
        ? ""
        : textOf(node.name) ||
          (isNamedByText && textIn(node).trim().slice(0, LONGEST_LABEL)) ||
          (isPlain ? textOf(node.description) : "");
      const kind = isPlain ? (isClicked ? "clickable" : "area") : role;
      const label = name ? `${kind} ${quote(name)}` : kind;
      const element = { session, backendNodeId: node.backendDOMNodeId ?? 0, frame, label };
      if (isShown) {
        const reference = isControl && references.name(element);
        if (reference) tree.controls.set(reference, element);
        const facts = [
          ...factsOf(node, here),
          reactions.drags.has(id) && "(draggable)",
          reactions.drops.has(id) && "(takes drops)",
          reference && `[${reference}]`,
        ];
        write(depth, [label, ...facts].filter(Boolean).join(" "));
        if (FIELDS.has(role)) return;
        if (role === "Iframe") return readInner(element, depth + 1);
      }
      const said = name + String(node.value?.value ?? "");
      const inner = { role, name: said, isClicked: hearsClicks };
      for (const id of node.childIds ?? [])
        await visit(byId.get(id), isShown ? depth + 1 : depth, isShown ? inner : parent);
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

const roleOf = ({ role }: Node): string => String(role?.value ?? "none");

const textOf = (value: Node["name"]): string =>
  String(value?.value ?? "")
    .replace(ICONS, "")
    .trim();

const propertyOf = (node: Node, wanted: string): unknown =>
  node.properties?.find(({ name }) => name === wanted)?.value.value;

const isOperable = (node: Node, role: string): boolean =>
  CONTROLS.has(role) ||
  (propertyOf(node, "focusable") === true && role !== "RootWebArea" && role !== "Iframe");

/** Lists an element's value, states and link target. For links within the page, the address `here` is left out. */
function factsOf(node: Node, here: string): string[] {
  const states = (node.properties ?? [])
    .filter(({ name, value }) => STATES.has(name) && String(value.value) !== "false")
    .map(({ name, value }) => (value.value === "mixed" ? `(partly ${name})` : `(${name})`));
  const value = String(node.value?.value ?? "");
  const url = node.role?.value === "link" ? String(propertyOf(node, "url") ?? "") : "";
  const target = url.startsWith(here) ? url.slice(here.length - 1) : url.slice(0, 200);
  return [value && `= ${quote(value)}`, ...states, target && `→ ${target}`];
}

/** The parts of the syntax tree that are used here. */
interface TreeNode {
  type: string;
  value?: string;
  tagName?: string;
  properties?: Record<string, string>;
  children?: TreeNode[];
}

/** The HTML elements that are drawn, with their attributes. Of other elements only the content is shown. */
const DRAWN = new Map<string, readonly string[]>([
  ...["p", "div", "h1", "h2", "h3", "h4", "h5", "h6"].map((name) => [name, ["align"]] as const),
  ...["details", "summary", "b", "strong", "i", "em", "kbd", "ul", "ol", "li", "br", "hr"].map(
    (name) => [name, []] as const,
  ),
  ["a", ["href", "title"]],
  ["img", ["src", "alt", "title", "width", "height"]],
]);
const WITHOUT_CONTENT = ["img", "br", "hr"];
const UNSEEN = ["script", "style", "title", "template"];

const TOKEN = /<!--[\s\S]*?(?:-->|$)|<(\/?)([a-z][a-z\d-]*)((?:[^>"']|"[^"]*"|'[^']*'){0,2000})>|[^<]+|</gi;
const ATTRIBUTE = /([a-z-]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/gi;

/** Replaces character references such as "&amp;" with the characters they stand for. */
const decode = (text: string): string =>
  text.includes("&")
    ? (new DOMParser().parseFromString(text, "text/html").documentElement.textContent ?? "")
    : text;

function attributesOf(name: string, text: string): Record<string, string> {
  const found = [...text.matchAll(ATTRIBUTE)].map(([, key, ...values]) => [
    key.toLowerCase(),
    decode(values.find((value) => value !== undefined) ?? ""),
  ]);
  return Object.fromEntries(found.filter(([key]) => DRAWN.get(name)?.includes(key)));
}

/** Makes elements of the HTML among the nodes. An element can start in one node and end in a later one. */
function drawAll(nodes: readonly TreeNode[]): TreeNode[] {
  const root: TreeNode = { type: "root", children: [] };
  let open = [root];
  const add = (node: TreeNode) => open.at(-1)?.children?.push(node);
  for (const node of nodes) {
    if (node.type !== "raw") {
      add(node.children ? { ...node, children: drawAll(node.children) } : node);
      continue;
    }
    for (const [token, slash, tag, attributes] of (node.value ?? "").matchAll(TOKEN)) {
      const name = tag?.toLowerCase();
      if (token.startsWith("<!--")) continue;
      if (!name) add({ type: "text", value: decode(token) });
      else if (slash) {
        const place = open.findLastIndex(({ tagName }) => tagName === name);
        if (place > 0) open = open.slice(0, place);
      } else if (DRAWN.has(name) || UNSEEN.includes(name)) {
        const properties = attributesOf(name, attributes);
        const element: TreeNode = { type: "element", tagName: name, properties, children: [] };
        // A script or the like is left out together with its content.
        if (DRAWN.has(name)) add(element);
        if (!WITHOUT_CONTENT.includes(name)) open.push(element);
      }
    }
  }
  return root.children ?? [];
}

/** READMEs often begin with a centred logo and badges, for which markdown has no syntax. */
export const drawHtml = () => (tree: TreeNode) => {
  tree.children = drawAll(tree.children ?? []);
};

/** The parts of the syntax tree that are used here. */
interface TreeNode {
  type: string;
  value?: string;
  children?: TreeNode[];
  position?: { start: { offset: number }; end: { offset: number } };
  data?: { hProperties?: object };
}

/** Makes a plugin that gets each node, the inner ones first, with the text and the node's place in it. */
const forEachNode =
  (change: (node: TreeNode, source: string, start: number, end: number) => void) =>
  () =>
  (tree: TreeNode, file: { toString(): string }) => {
    const source = String(file);
    const visit = (node: TreeNode) => {
      node.children?.forEach(visit);
      if (node.position) change(node, source, node.position.start.offset, node.position.end.offset);
    };
    visit(tree);
  };

/** Up to this many digits fit into the usual indent of a list. */
const USUAL_DIGITS = 2;

/** Lists keep the numbers that they're written with, such as 3, 5 and 8, unless all items have the same number. */
export const keepNumbers = forEachNode((node, source) => {
  if (node.type !== "list") return;
  const items = node.children ?? [];
  const numbers = items.map(({ position }) => Number.parseInt(source.slice(position?.start.offset), 10));
  if (Number.isNaN(numbers[0])) return;
  if (new Set(numbers).size > 1)
    for (const [place, item] of items.entries()) item.data = { hProperties: { value: numbers[place] } };
  const digits = String(Math.max(...numbers)).length;
  if (digits > USUAL_DIGITS) node.data = { hProperties: { style: `padding-inline-start: ${digits + 1}ch` } };
});

const isEmpty = ({ type, children = [] }: TreeNode): boolean =>
  type === "list"
    ? children.length === 1 && children[0].children?.length === 0
    : (type === "heading" || type === "blockquote") && children.length === 0;

/** A sign with nothing after it is text: "400." is an answer, and not a list without words. */
export const keepLoneSigns = forEachNode((node, source, start, end) => {
  if (isEmpty(node))
    Object.assign(node, { type: "paragraph", children: [{ type: "text", value: source.slice(start, end) }] });
});

import { MarkdownSplitter } from "./splitMarkdown";

interface TreeNode {
  type: string;
  children?: TreeNode[];
  position?: { start: { offset?: number }; end: { offset?: number } };
  data?: { hProperties?: object };
}

/**
 * Marks each block of a file's text with its piece, and with its distance from the end of that piece. A change further up
 * leaves both as they are, so the block isn't drawn again.
 */
export const markPlaces = (piece: number) => (tree: TreeNode) => {
  const end = tree.position?.end.offset ?? 0;
  for (const block of tree.children ?? []) {
    const dataPlace = `${piece} ${end - (block.position?.start.offset ?? end)}`;
    block.data = { hProperties: { ...block.data?.hProperties, dataPlace } };
  }
};

/** Returns a function that finds the drawn blocks of a file's text, each with the position at which it begins there. */
export function blockFinder(text: string): (page: Element) => { at: number; block: Element }[] {
  let end = 0;
  const ends = new MarkdownSplitter().split(text).map(({ length }) => {
    end += length;
    return end;
  });
  return (page) =>
    [...page.querySelectorAll<HTMLElement>("[data-place]")].map((block) => {
      const [piece, distance] = (block.dataset.place ?? "").split(" ").map(Number);
      return { at: (ends[piece] ?? end) - distance, block };
    });
}

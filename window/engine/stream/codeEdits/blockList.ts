import type { StreamBlock } from "../../../chat";

type WithoutOrder<Block> = Block extends StreamBlock ? Omit<Block, "order"> : never;
export type NewBlock = WithoutOrder<StreamBlock>;

/** The blocks of a reply in the order in which they first appeared. Blocks are replaced, never changed. */
export class BlockList {
  private blocks: StreamBlock[] = [];
  private nextOrder = 0;

  get all(): readonly StreamBlock[] {
    return this.blocks;
  }

  add(block: NewBlock): StreamBlock {
    const placed = { ...block, order: this.nextOrder++ } as StreamBlock;
    this.blocks.push(placed);
    return placed;
  }

  replace(block: StreamBlock, next: NewBlock): StreamBlock {
    const placed = { ...next, order: block.order } as StreamBlock;
    const index = this.blocks.lastIndexOf(block);
    if (index >= 0) this.blocks[index] = placed;
    return placed;
  }

  remove(isGone: (block: StreamBlock) => boolean): void {
    this.blocks = this.blocks.filter((block) => !isGone(block));
  }
}

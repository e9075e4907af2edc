/**
 * Room that the layout reserves for each task's box.
 */
export const NODE_WIDTH = 200;
export const NODE_HEIGHT = 90;

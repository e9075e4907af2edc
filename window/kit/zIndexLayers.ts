/**
 * Stacking order of the window's layers: within one stacking context, the higher number covers the
 * lower.
 */
export const zIndexLayers = {
  base: 1,
  dropdown: 10,
  modal: 100,
  landingSurface: 500,
  pageDecoration: 600,
  notice: 900,
  companionOverlay: 9999,
  contextMenuOverlay: 99999,
  contextMenu: 100000,
} as const;

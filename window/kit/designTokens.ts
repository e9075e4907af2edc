/** The fixed measures of the interface: type, space, time, depth and shape. Colours are the theme's. */
export const designTokens = {
  typography: {
    fontFamily:
      '"Inter", -apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, "Hiragino Sans", "Hiragino Kaku Gothic ProN", "Yu Gothic UI", "Noto Sans CJK", "PingFang SC", "Microsoft YaHei", "Apple SD Gothic Neo", "Malgun Gothic", Helvetica, Arial, sans-serif',
    fontFamilyMonospace: '\'Fira Code\', Consolas, "Noto Sans Mono CJK", "Courier New", monospace',
    fontSize: {
      xxs: "0.675rem",
      xs: "0.75rem",
      sm: "0.875rem",
      md: "1rem",
      lg: "1.125rem",
      xl: "1.25rem",
      xxl: "1.5rem",
      base: "1rem",
      bodySmall: "0.875rem",
      bodyLarge: "1.125rem",
      label: "0.75rem",
      note: "0.75rem",
      caption: "0.75rem",
      button: "0.875rem",
      heading3: "1.125rem",
      heading2: "1.25rem",
      heading1: "1.5rem",
      errorText: "0.875rem",
      tableCellSmall: "0.75rem",
      tableCell: "0.875rem",
      tooltip: "0.75rem",
      indicator: "0.75rem",
      navItem: "0.875rem",
      sidebarHeading: "1.125rem",
    },
    fontWeight: { regular: 400, medium: 500, semibold: 600, bold: 700 },
    lineHeight: { tight: 1.2, normal: 1.5, loose: 1.8 },
  },
  spacing: { xxs: "2px", xs: "4px", sm: "8px", md: "16px", lg: "24px", xl: "32px", xxl: "40px" },
  transitions: {
    short: "0.15s ease",
    medium: "0.3s ease",
    long: "0.5s ease",
    spinnerCycle: "0.9s",
    /** how long a pointer rests on an element before its tooltip opens, in ms */
    ttpDelay: { sm: 100, md: 500, lg: 1000 },
  },
  shadows: {
    sm: "0 2px 4px rgba(0, 0, 0, 0.1)",
    md: "0 4px 8px rgba(0, 0, 0, 0.2)",
    lg: "0 8px 16px rgba(0, 0, 0, 0.4)",
    floating: "0 8px 64px rgba(0, 0, 0, 0.25), 0 -8px 128px rgba(0, 0, 0, 0.25)",
    inset: "inset 0 2px 4px rgba(0, 0, 0, 0.2)",
    insetHighlight: "inset 0 1px 0 rgba(255, 255, 255, 0.05)",
    bevel:
      "inset 0 1px hsla(0,0%,94%,.2), inset 0 -1px rgba(0,0,0,0.2), inset -1px 0 rgba(0,0,0,0.2), inset 1px 0 hsla(0,0%,94%,.2)",
  },
  shapes: {
    radius: { sm: "3px", md: "5px", lg: "8px", pill: "999px", circle: "50%" },
    width: { sm: "1px", md: "2px", lg: "4px" },
    blur: { glass: "blur(12px)" },
  },
} as const;

/** For text that shows code, paths, keys or error details: ligatures would change how it reads. */
export const monospaceFontStyle = {
  fontFamily: designTokens.typography.fontFamilyMonospace,
  fontVariantLigatures: "none",
} as const;

/**
 * The same two rules as `monospaceFontStyle`, as CSS text for places that take a string instead of
 * a style object. The font list comes from the shared token, but the ligature setting is written
 * out in both, so change them together. The closing semicolon lets further declarations follow
 * directly. The list contains single and double quotes, so the text can't be put unescaped into a
 * quoted HTML attribute.
 */
export const monospaceFontCss = `font-family:${designTokens.typography.fontFamilyMonospace};font-variant-ligatures:none;`;

import { darkThemeCss, lightThemeCss } from "./themeColors";

/** Adds the colours of both themes to the document. The attribute "data-theme" selects one. */
if (typeof document !== "undefined") {
  const style = document.createElement("style");
  style.textContent = `${darkThemeCss}\n${lightThemeCss}`;
  document.head.append(style);
}

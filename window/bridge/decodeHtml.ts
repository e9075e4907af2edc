export function decodeHtml(text: string): string {
  // A `<textarea>` treats its content as text, in which only character references are decoded.
  const area = document.createElement("textarea");
  area.innerHTML = text.replaceAll("<", "&lt;");
  return area.textContent;
}

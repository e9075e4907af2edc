export function decodeHtml(text: string): string {
  // This element takes its content as text, in which only character references count.
  const area = document.createElement("textarea");
  area.innerHTML = text.replaceAll("<", "&lt;");
  return area.textContent;
}

/**
 * A hidden page in the app's process. It answers pings for as long as that lives, and hears the keys of the app's
 * page, which the window can't: those with a modifier that the app leaves go to the window, and none of them
 * closes it, as Ctrl+W would. What edits a text or zooms stays the browser's.
 */
export const PING_PAGE = `<!doctype html><script>
const heard = new WeakSet();
function pass(event) {
  const { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat } = event;
  if (event.defaultPrevented || !(ctrlKey || metaKey || altKey) || event.getModifierState("AltGraph")) return;
  if (/^[acvxyz0+=-]$/i.test(key)) return;
  event.preventDefault();
  parent.postMessage({ key, code, ctrlKey, metaKey, altKey, shiftKey, repeat }, "*");
}
function listen() {
  for (let place = 0; place < parent.frames.length; place++)
    try {
      const page = parent.frames[place];
      if (page === window || heard.has(page.document)) continue;
      page.addEventListener("keydown", pass);
      heard.add(page.document);
    } catch {
      // Another app's.
    }
}
onmessage = (event) => {
  listen();
  event.source.postMessage(event.data, "*");
};
listen();
</script>`;

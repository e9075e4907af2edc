/**
 * A hidden page that Vantre's window loads beside each app. The browser runs the app and this page in the same process,
 * so this page hangs when the app hangs. The window notices this, since it sends messages that the page should answer.
 * The page also tells the window when the user presses a shortcut that the app doesn't use, or clicks a link that leads
 * out of the app.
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
const leave = (address) => parent.postMessage({ address }, "*");
function follow(event) {
  const link = event.composedPath().find((one) => one.localName === "a" && one.href);
  if (event.defaultPrevented || !link || !/^https?:$/.test(link.protocol)) return;
  const isOwn = link.origin === origin;
  if (isOwn && (!link.target || link.target === "_self" || link.download)) return;
  event.preventDefault();
  if (isOwn) event.view.location = link.href;
  else leave(link.href);
}
function listen() {
  for (let place = 0; place < parent.frames.length; place++)
    try {
      const page = parent.frames[place];
      if (page === window || heard.has(page.document)) continue;
      page.addEventListener("keydown", pass);
      page.addEventListener("click", follow);
      page.open = (address = "") => void leave(new URL(address, page.document.baseURI).href);
      heard.add(page.document);
    } catch {
      // The page belongs to another app.
    }
}
onmessage = (event) => {
  listen();
  event.source.postMessage(event.data, "*");
};
listen();
</script>`;
